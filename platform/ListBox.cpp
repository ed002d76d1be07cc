#include "platform/ListBox.h"

#include <QListWidget>

CListBox::CListBox(bool sorted) : m_list(new QListWidget), m_sorted(sorted) {
    m_list->setUniformItemSizes(true);
    SetInner(m_list, m_list->viewport());
    QObject::connect(m_list, &QListWidget::currentRowChanged, this, [this] { NotifyParent(CmdSelectionChanged); });
    QObject::connect(m_list, &QListWidget::itemDoubleClicked, this, [this] { NotifyParent(CmdDoubleClicked); });
}

int CListBox::AddItem(const QString& text, qintptr data) {
    const QSignalBlocker silent(m_list);
    int index = GetCount();
    if (m_sorted) {
        while (index > 0 && GetItemText(index - 1).compare(text, Qt::CaseInsensitive) > 0) --index;
    }
    auto* item = new QListWidgetItem(text);
    item->setData(Qt::UserRole, QVariant::fromValue(data));
    m_list->insertItem(index, item);
    return index;
}

void CListBox::DeleteItem(int index) {
    const QSignalBlocker silent(m_list);
    const bool selected = index == GetSelection();
    delete m_list->takeItem(index);
    if (selected) Select(-1);
}

void CListBox::DeleteAllItems() {
    const QSignalBlocker silent(m_list);
    m_list->clear();
}

int CListBox::GetCount() const {
    return m_list->count();
}

QString CListBox::GetItemText(int index) const {
    const QListWidgetItem* item = m_list->item(index);
    return item != nullptr ? item->text() : QString();
}

qintptr CListBox::GetItemData(int index) const {
    const QListWidgetItem* item = m_list->item(index);
    return item != nullptr ? item->data(Qt::UserRole).value<qintptr>() : 0;
}

int CListBox::GetSelection() const {
    return m_list->currentRow();
}

void CListBox::Select(int index) {
    const QSignalBlocker silent(m_list);
    m_list->setCurrentRow(index < GetCount() ? index : -1);
    if (m_list->currentItem() != nullptr) m_list->scrollToItem(m_list->currentItem());
}
