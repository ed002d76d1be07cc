#include "postproc/ReviewMenu.h"

namespace {

MENUBAR_ITEM* FindIn(const CMyMenuBar& bar, MENUBAR_ITEM* popup, int id) {
    for (int position = 0; MENUBAR_ITEM* item = bar.GetItem(popup, position); ++position) {
        if (item->id == id) return item;
        if (MENUBAR_ITEM* inner = FindIn(bar, item, id)) return inner;
    }
    return nullptr;
}

}  // namespace

void CReviewMenu::SetRows(const std::vector<Row>& rows) {
    std::vector<MenuRow> table;
    for (const Row& row : rows) table.push_back({row.level, row.id, row.caption, row.enabled ? 0u : MenuGrey});
    SetMenu(table);
}

MENUBAR_ITEM* CReviewMenu::Find(int id) const {
    return FindIn(*this, nullptr, id);
}

void CReviewMenu::CheckEither(int onId, int offId, bool on) {
    Check(onId, on);
    Check(offId, !on);
}
