// A plain list of texts, sorted when asked to. The user's choice sends CmdSelectionChanged, a double click
// CmdDoubleClicked; selecting by code is silent.
#pragma once

#include "platform/QtControl.h"

class QListWidget;

class CListBox : public CQtControl {
 public:
    explicit CListBox(bool sorted = false);

    void SetSorted(bool sorted) { m_sorted = sorted; }   // for items added from now on
    int AddItem(const QString& text, qintptr data = 0);  // answers its index
    void DeleteItem(int index);
    void DeleteAllItems();
    int GetCount() const;

    QString GetItemText(int index) const;
    qintptr GetItemData(int index) const;

    int GetSelection() const;  // -1: none
    void Select(int index);    // scrolls to it

 private:
    QListWidget* m_list;
    bool m_sorted;
};
