#include "platform/Controls.h"

#include "platform/Button.h"
#include "platform/ComboBox.h"
#include "platform/Edit.h"
#include "platform/ListCtrl.h"
#include "platform/ProgressCtrl.h"
#include "platform/ScrollBar.h"
#include "platform/Static.h"

namespace {

OwnedWindow<CWnd> MakeBare(ControlKind kind) {
    switch (kind) {
        case ControlKind::Button:
        case ControlKind::CheckBox:
        case ControlKind::RadioButton:
            return MakeWindow<CButton>();
        case ControlKind::GroupBox:
        case ControlKind::Text:
        case ControlKind::TextCentered:
        case ControlKind::Picture:
            return MakeWindow<CStatic>();
        case ControlKind::Edit:
        case ControlKind::MultiLineEdit:
            return MakeWindow<CEdit>(kind == ControlKind::MultiLineEdit);
        case ControlKind::ComboBox:
            return MakeWindow<CComboBox>();
        case ControlKind::ListView:
        case ControlKind::CheckList:
            return MakeWindow<CListCtrl>();
        case ControlKind::ScrollBarH:
        case ControlKind::ScrollBarV:
            return MakeWindow<CScrollBar>();
        case ControlKind::Progress:
            return MakeWindow<CProgressCtrl>();
        case ControlKind::Custom:
            break;
    }
    return nullptr;
}

}  // namespace

OwnedWindow<CWnd> MakeControl(ControlKind kind, quint32 itemFlags) {
    OwnedWindow<CWnd> control = MakeBare(kind);
    if (control != nullptr) PrepareControl(*control, kind, itemFlags);
    return control;
}

void PrepareControl(CWnd& control, ControlKind kind, quint32 itemFlags) {
    if (auto* button = dynamic_cast<CButton*>(&control)) {
        button->SetKind(kind == ControlKind::CheckBox      ? ButtonKind::CheckBox
                        : kind == ControlKind::RadioButton ? ButtonKind::RadioButton
                                                           : ButtonKind::Push);
    } else if (auto* label = dynamic_cast<CStatic*>(&control)) {
        label->SetKind(kind == ControlKind::GroupBox ? StaticKind::GroupBox : StaticKind::Text);
        label->SetAlignment(kind == ControlKind::TextCentered ? Qt::AlignHCenter | Qt::AlignTop
                                                              : Qt::AlignLeft | Qt::AlignTop);
        label->SetSunken((itemFlags & ItemSunken) != 0);
    } else if (auto* edit = dynamic_cast<CEdit*>(&control)) {
        edit->SetMultiLine(kind == ControlKind::MultiLineEdit);
    } else if (auto* list = dynamic_cast<CListCtrl*>(&control)) {
        list->SetCheckBoxes(kind == ControlKind::CheckList);
    } else if (auto* bar = dynamic_cast<CScrollBar*>(&control)) {
        bar->SetVertical(kind == ControlKind::ScrollBarV);
    }
}
