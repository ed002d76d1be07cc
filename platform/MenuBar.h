// The menu bar of a window. It takes its height from the window's client area. Entries are reached by position, where
// separators count; a chosen entry arrives as a command of the window.
#pragma once

#include <QPointer>
#include <functional>
#include <memory>
#include <vector>

#include "platform/Window.h"

class QAction;
class QMenu;
class QMenuBar;

// One list of entries: the bar itself or one that drops down. Positions outside the list do nothing.
class CMenu {
 public:
    CMenu() = default;
    CMenu(const CMenu&) = delete;
    CMenu& operator=(const CMenu&) = delete;
    ~CMenu();

    int GetCount() const { return static_cast<int>(m_entries.size()); }
    void AddItem(int command, const QString& text) { InsertItem(GetCount(), command, text); }
    void AddSeparator() { InsertSeparator(GetCount()); }
    CMenu& AddPopup(const QString& text) { return InsertPopup(GetCount(), text); }
    void InsertItem(int position, int command, const QString& text);
    void InsertSeparator(int position);
    CMenu& InsertPopup(int position, const QString& text);
    void Remove(int position);
    void RemoveAll();

    CMenu* GetPopup(int position) const;  // none: an entry without a list
    int GetCommand(int position) const;   // 0: a separator or a list
    int FindCommand(int command) const;   // position in this list, -1: none
    QString GetText(int position) const;
    void SetText(int position, const QString& text);
    void Check(int position, bool checked);
    bool IsChecked(int position) const;
    void Enable(int position, bool enabled);  // not enabled: grey
    bool IsEnabled(int position) const;

 private:
    friend class CMenuBar;
    struct Entry {
        int command = 0;
        QAction* action = nullptr;
        std::unique_ptr<CMenu> popup;
    };
    void Insert(int position, Entry entry);
    Entry* At(int position);
    const Entry* At(int position) const;

    class CMenuBar* m_bar = nullptr;
    QPointer<QWidget> m_widget;  // QMenuBar or QMenu
    std::vector<Entry> m_entries;
};

class CMenuBar : public QObject {
 public:
    CMenuBar();
    ~CMenuBar() override;

    // Shows the bar at the top of the window, below its caption; the window's client area shrinks.
    void Attach(CWnd& window);
    void Detach();
    bool IsAttached() const { return m_window != nullptr; }
    int GetHeight() const;

    CMenu& Menu() { return m_menu; }
    // A list is about to open: the last chance to check, grey or change its entries.
    std::function<void(CMenu& popup)> AboutToOpen;

 protected:
    bool eventFilter(QObject* object, QEvent* event) override;

 private:
    friend class CMenu;
    void Place();

    QPointer<QMenuBar> m_bar;  // goes with the window when that is destroyed first
    QPointer<CWnd> m_window;
    int m_height = 0;
    CMenu m_menu;
};
