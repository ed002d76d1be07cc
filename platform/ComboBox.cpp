#include "platform/ComboBox.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QProxyStyle>

namespace {

// Lists drop down below the box and are as high as the layout says; the style would lay them over it.
class DropDownStyle : public QProxyStyle {
 public:
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
    }
};

QStyle* SharedStyle() {
    static QPointer<DropDownStyle> style;
    if (style.isNull()) {
        style = new DropDownStyle;
        style->setParent(qApp);
    }
    return style;
}

}  // namespace

CComboBox::CComboBox() : m_combo(new QComboBox) {
    m_combo->setStyle(SharedStyle());
    m_combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    GiveRowsRoom(*m_combo->view());
    m_combo->view()->installEventFilter(this);
    SetInner(m_combo);
    QObject::connect(m_combo, &QComboBox::activated, this, [this] { NotifyParent(CmdSelectionChanged); });
}

int CComboBox::AddItem(const QString& text, qintptr data) {
    InsertItem(GetCount(), text, data);
    return GetCount() - 1;
}

void CComboBox::InsertItem(int index, const QString& text, qintptr data) {
    const int selected = m_combo->currentIndex();
    m_combo->insertItem(index, text, QVariant::fromValue(data));
    if (selected < 0) m_combo->setCurrentIndex(-1);  // the first item would select itself
}

void CComboBox::DeleteItem(int index) {
    if (index < 0 || index >= GetCount()) return;
    const bool selected = index == GetSelection();
    m_combo->removeItem(index);
    if (selected) m_combo->setCurrentIndex(-1);
}

void CComboBox::DeleteAllItems() {
    m_combo->clear();
}
int CComboBox::GetCount() const {
    return m_combo->count();
}
QString CComboBox::GetItemText(int index) const {
    return m_combo->itemText(index);
}
void CComboBox::SetItemText(int index, const QString& text) {
    m_combo->setItemText(index, text);
}
qintptr CComboBox::GetItemData(int index) const {
    return m_combo->itemData(index).value<qintptr>();
}
void CComboBox::SetItemData(int index, qintptr data) {
    m_combo->setItemData(index, QVariant::fromValue(data));
}
int CComboBox::FindText(const QString& text) const {
    return m_combo->findText(text, Qt::MatchFixedString);
}

int CComboBox::FindData(qintptr data) const {
    for (int i = 0; i < GetCount(); ++i) {
        if (GetItemData(i) == data) return i;
    }
    return -1;
}

int CComboBox::GetSelection() const {
    return m_combo->currentIndex();
}
void CComboBox::Select(int index) {
    m_combo->setCurrentIndex(index < GetCount() ? index : -1);
}
int CComboBox::GetClosedHeight() const {
    return QFontMetrics(m_combo->font()).height() + 9;
}

void CComboBox::OnSize(int width, int height) {
    const int closed = GetClosedHeight();
    if (height > closed) m_openHeight = height;
    if (height > 0 && height != closed) {
        ApplyHeight();
        return;
    }
    CQtControl::OnSize(width, height);
}

// The window keeps only the closed part, so that it doesn't cover the controls below it.
void CComboBox::ApplyHeight() {
    constexpr int kFewest = 3, kUsual = 10;
    const int closed = GetClosedHeight(), rowHeight = std::max(QFontMetrics(m_combo->font()).height() + 5, 1);
    const int rows = (m_openHeight - closed) / rowHeight;
    m_combo->setMaxVisibleItems(rows < 1 ? kUsual : std::max(rows, kFewest));
    const QRect rect = RectInParent();
    MoveWindow(rect.x(), rect.y(), rect.width(), closed);
}

bool CComboBox::event(QEvent* event) {
    const bool done = CQtControl::event(event);
    if (event->type() == QEvent::FontChange && IsWindow() && RectInParent().height() > 0) ApplyHeight();
    return done;
}

bool CComboBox::eventFilter(QObject* object, QEvent* event) {
    // The key that chose an entry and closed the list reaches it once more, and would choose again.
    const bool key = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress;
    if (key && object != m_combo && object == m_combo->view() && !m_combo->view()->isVisible()) {
        event->accept();
        return true;
    }
    return CQtControl::eventFilter(object, event);
}
