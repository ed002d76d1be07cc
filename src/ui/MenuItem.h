// The items of the menu bar that review dialogs draw themselves, and the table that a dialog makes them from.
#pragma once

#include <QRect>
#include <QString>
#include <memory>
#include <vector>

#include "base/LDBReader.h"

enum MenuRowFlag : unsigned { MenuGrey = 1, MenuChecked = 2, MenuHidden = 4 };

// One line of a menu's table. Level 0 is the bar itself; a row opens the rows of the next level that follow it. A row
// without caption, such as {1}, is a separator. One that opens others needs an id only when it is changed later.
struct MenuRow {
    MenuRow(int level, int id = 0, QString caption = {}, unsigned flags = 0)
        : level(level), id(id), caption(std::move(caption)), flags(flags) {}
    MenuRow(int level, int id, Text text, unsigned flags = 0) : MenuRow(level, id, LangText(text), flags) {}

    int level, id;
    QString caption;
    unsigned flags;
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
