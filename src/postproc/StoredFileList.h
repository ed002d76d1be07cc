// The files of one folder that have a viewer, by name, with type and date. The browser owns the list and hears of the
// chosen row as from any other.
#pragma once

#include <vector>

#include "ui/TouchList.h"

class StoredFileList : public CTouchList {
 public:
    void LoadTexts();

    // An empty path empties the list. The same folder again keeps the chosen file and the place in the list.
    void ShowFolder(const QString& folder);
    QString GetChosenPath() const;  // empty: none

 protected:
    void OnAttach() override;
    void OnSize(int width, int height) override;

 private:
    struct File {
        QString name;
        qint64 modified;  // seconds since 1970

        bool operator==(const File&) const = default;
    };

    static std::vector<File> ReadFolder(const QString& folder);
    void Fill(std::vector<File> files);
    std::optional<int> FindRow(const QString& name) const;

    QString m_folder;
    std::vector<File> m_files;  // by row
};
