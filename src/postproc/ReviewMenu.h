// The menu bar of a review: made from rows with language texts, and changed by command ids. The window owns it.
#pragma once

#include "base/LDBReader.h"
#include "ui/MyMenuBar.h"

class CReviewMenu : public CMyMenuBar {
 public:
    // As a MenuRow. A row that opens others needs an id only when it is changed later.
    struct Row {
        Row(int level, int id, QString caption, bool enabled = true)
            : level(level), id(id), caption(std::move(caption)), enabled(enabled) {}
        Row(int level, int id, Text text, bool enabled = true) : Row(level, id, LangText(text), enabled) {}
        static Row Separator(int level) { return {level, 0, QString()}; }

        int level, id;
        QString caption;
        bool enabled;
    };

    void SetRows(const std::vector<Row>& rows);  // all shown and unchecked
    MENUBAR_ITEM* Find(int id) const;            // none: no such row

    void Enable(int id, bool enable) { EnableItem(Find(id), enable); }
    void Show(int id, bool show) { ShowItem(Find(id), show); }
    void Check(int id, bool check) { CheckItem(Find(id), check); }
    void CheckEither(int onId, int offId, bool on);  // the pair ON and OFF
};
