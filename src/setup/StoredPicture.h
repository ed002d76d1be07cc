// A picture as files keep it: packed once, and unpacked only when it is printed. Saved views hold two. A plain value.
#pragma once

#include <QByteArray>
#include <QImage>

class FileReader;
class FileWriter;

class StoredPicture {
 public:
    StoredPicture() = default;
    explicit StoredPicture(const QImage& picture);

    QSize GetSize() const { return m_size; }  // empty: no picture
    QImage Unpack() const;                    // null: none, or a damaged one

    void Write(FileWriter& file) const;
    static StoredPicture Read(FileReader& file);

 private:
    QByteArray m_png;
    QSize m_size{0, 0};
};
