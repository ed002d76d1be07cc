// A drop-down list. Closed it is as high as its layout says; a height that no closed box has includes the open list.
// Choosing an entry sends CmdSelectionChanged, also when it was chosen already; setting it by code is silent.
#pragma once

#include "platform/QtControl.h"

class QComboBox;

class CComboBox : public CQtControl {
 public:
    static constexpr int HighestClosed = 50;
    static constexpr int UsualHeight = 28;  // closed, when the height given includes the list

    CComboBox();

    int AddItem(const QString& text, qintptr data = 0);  // answers its index
    void InsertItem(int index, const QString& text, qintptr data = 0);
    void DeleteItem(int index);
    void DeleteAllItems();
    int GetCount() const;

    QString GetItemText(int index) const;
    void SetItemText(int index, const QString& text);
    qintptr GetItemData(int index) const;  // 0 outside the list
    void SetItemData(int index, qintptr data);
    int FindText(const QString& text) const;  // whole text without case, -1: none
    int FindData(qintptr data) const;

    int GetSelection() const;  // -1: none
    void Select(int index);    // outside the list: none
    QString GetSelectedText() const { return GetItemText(GetSelection()); }
    qintptr GetSelectedData() const { return GetItemData(GetSelection()); }

 protected:
    void OnSize(int width, int height) override;
    bool eventFilter(QObject* object, QEvent* event) override;

 private:
    QComboBox* m_combo;
};
