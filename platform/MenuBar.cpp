#include "platform/MenuBar.h"

#include <QMenu>
#include <QMenuBar>

CMenu::~CMenu() {
    RemoveAll();
}

CMenu::Entry* CMenu::At(int position) {
    return position >= 0 && position < GetCount() ? &m_entries[static_cast<size_t>(position)] : nullptr;
}
const CMenu::Entry* CMenu::At(int position) const {
    return const_cast<CMenu*>(this)->At(position);
}

void CMenu::Insert(int position, Entry entry) {
    position = std::clamp(position, 0, GetCount());
    const Entry* next = At(position);
    m_widget->insertAction(next != nullptr ? next->action : nullptr, entry.action);
    m_entries.insert(m_entries.begin() + position, std::move(entry));
}

void CMenu::InsertItem(int position, int command, const QString& text) {
    auto* action = new QAction(text, m_widget);
    // Posted, so that the handler may take the whole menu away.
    QObject::connect(action, &QAction::triggered, m_bar, [bar = m_bar, action, command] {
        action->setChecked(action->isCheckable());  // check marks change by code only
        if (bar->m_window.isNull()) return;
        QMetaObject::invokeMethod(
            bar->m_window,
            [window = bar->m_window->Handle(), command] {
                if (CWnd* target = window.Get()) target->SendCommand(command);
            },
            Qt::QueuedConnection);
    });
    Insert(position, Entry{command, action, nullptr});
}

void CMenu::InsertSeparator(int position) {
    auto* action = new QAction(m_widget);
    action->setSeparator(true);
    Insert(position, Entry{0, action, nullptr});
}

CMenu& CMenu::InsertPopup(int position, const QString& text) {
    auto* list = new QMenu(text, m_widget);
    auto popup = std::make_unique<CMenu>();
    CMenu& result = *popup;
    result.m_bar = m_bar;
    result.m_widget = list;
    QObject::connect(list, &QMenu::aboutToShow, m_bar, [bar = m_bar, &result] {
        if (bar->AboutToOpen) bar->AboutToOpen(result);
    });
    Insert(position, Entry{0, list->menuAction(), std::move(popup)});
    return result;
}

void CMenu::Remove(int position) {
    Entry* entry = At(position);
    if (entry == nullptr) return;
    if (!m_widget.isNull()) {  // the window may have taken the bar with it
        if (entry->popup != nullptr) {
            QWidget* list = entry->popup->m_widget;
            entry->popup.reset();
            delete list;
        } else {
            delete entry->action;
        }
    }
    m_entries.erase(m_entries.begin() + position);
}

void CMenu::RemoveAll() {
    while (!m_entries.empty()) Remove(GetCount() - 1);
}

CMenu* CMenu::GetPopup(int position) const {
    const Entry* entry = At(position);
    return entry != nullptr ? entry->popup.get() : nullptr;
}

int CMenu::GetCommand(int position) const {
    const Entry* entry = At(position);
    return entry != nullptr ? entry->command : 0;
}

int CMenu::FindCommand(int command) const {
    for (int i = 0; i < GetCount(); ++i) {
        if (command != 0 && GetCommand(i) == command) return i;
    }
    return -1;
}

QString CMenu::GetText(int position) const {
    const Entry* entry = At(position);
    return entry != nullptr ? entry->action->text() : QString();
}

void CMenu::SetText(int position, const QString& text) {
    if (Entry* entry = At(position)) entry->action->setText(text);
}

void CMenu::Check(int position, bool checked) {
    Entry* entry = At(position);
    if (entry == nullptr || entry->popup != nullptr) return;
    entry->action->setCheckable(checked);  // a chosen entry must not check itself
    entry->action->setChecked(checked);
}

bool CMenu::IsChecked(int position) const {
    const Entry* entry = At(position);
    return entry != nullptr && entry->action->isChecked();
}

void CMenu::Enable(int position, bool enabled) {
    if (Entry* entry = At(position)) entry->action->setEnabled(enabled);
}

bool CMenu::IsEnabled(int position) const {
    const Entry* entry = At(position);
    return entry != nullptr && entry->action->isEnabled();
}

CMenuBar::CMenuBar() : m_bar(new QMenuBar) {
    m_bar->setNativeMenuBar(false);
    m_menu.m_bar = this;
    m_menu.m_widget = m_bar;
}

CMenuBar::~CMenuBar() {
    Detach();
    m_menu.RemoveAll();
    delete m_bar;
}

int CMenuBar::GetHeight() const {
    return m_bar.isNull() ? 0 : QFontMetrics(m_bar->font()).height() + 8;
}

void CMenuBar::Attach(CWnd& window) {
    Detach();
    if (m_bar.isNull()) return;
    m_window = &window;
    m_height = GetHeight();
    m_bar->setParent(&window);
    m_bar->show();
    window.installEventFilter(this);
    window.SetClientMargins(window.GetClientMargins() + QMargins(0, m_height, 0, 0));
    Place();
}

void CMenuBar::Detach() {
    if (m_window.isNull()) return;
    CWnd* window = m_window;
    m_window = nullptr;
    window->removeEventFilter(this);
    m_bar->hide();
    m_bar->setParent(nullptr);
    window->SetClientMargins(window->GetClientMargins() - QMargins(0, m_height, 0, 0));
}

void CMenuBar::Place() {
    const QMargins margins = m_window->GetClientMargins();
    m_bar->setGeometry(margins.left(), margins.top() - m_height, m_window->width() - margins.left() - margins.right(),
                       m_height);
}

bool CMenuBar::eventFilter(QObject* object, QEvent* event) {
    if (object == m_window && event->type() == QEvent::Resize) Place();
    return QObject::eventFilter(object, event);
}
