// The items of the menu bar that review dialogs draw themselves, and the table that a dialog makes them from.
#pragma once

#include <QRect>
#include <QString>
#include <memory>
#include <vector>

enum MenuRowFlag : unsigned { MenuGrey = 1, MenuChecked = 2, MenuHidden = 4 };

// One line of a menu's table. Level 0 is the bar itself; a row opens the rows of the next level that follow it. A row
// without caption is a separator.
struct MenuRow {
    int level;
    int id;  // command; 0 for rows that open others
    QString caption = {};
    unsigned flags = 0;
};

struct MENUBAR_ITEM {
    int id = 0;
    QString caption;
    QRect rect;  // in the bar, or in the window that shows the open popups
    bool enabled = true;
    bool checked = false;
    bool visible = true;
    bool separator = false;
    MENUBAR_ITEM* parent = nullptr;                    // none: in the bar
    std::vector<std::unique_ptr<MENUBAR_ITEM>> items;  // what it opens

    bool CanBeTouched() const { return enabled && visible && !separator; }
};
using MenuItems = std::vector<std::unique_ptr<MENUBAR_ITEM>>;
