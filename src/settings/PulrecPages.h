// The values of the pulser-receiver dialog: the menu of pages, the five controls that show a page, and the four that
// always show the part. A member of the dialog, which hands it its messages.
#pragma once

#include "platform/Dialog.h"
#include "ui/DynMenu.h"
#include "ui/ParamControl.h"
#include "ui/ParamKeys.h"
#include "ui/ParamPageBinding.h"

class PulrecPages {
 public:
    enum Page { Basics, Pulser, Receiver, GateA, GateB, Alarm, Dac, Measure, Emit, Receive, Thickness };
    static constexpr size_t Slots = 5;

    explicit PulrecPages(ScanSetup& setup) : m_setup(setup) {}
    void Bind(CDialog& dialog);
    void Build();  // when the set-up has its locks

    CDynMenu& GetMenu() { return m_menu; }
    int GetPage() const { return m_menu.GetSelected(); }
    void ShowSelectedPage();
    void Refresh();  // after any change: some values decide which others are shown, and how

    void ShowControls(bool firstFour, bool last);  // the curves' bars and buttons take their places
    void ShowHighlight(bool show);
    void Select(size_t control) { m_keys.Select(control); }
    void OnKey(WParam key);

 private:
    std::array<int16_t, Slots> GetIds(int page) const;
    void BindFixedControls();
    void ShowElementNumbers();
    size_t FindHighlighted() const;

    ScanSetup& m_setup;
    CDynMenu m_menu;
    std::array<CParamControl, Slots + 4> m_controls;
    ParamPageBinding m_binding;
    ParamKeys m_keys;
    size_t m_highlighted = 0;  // while the highlight is hidden
};
