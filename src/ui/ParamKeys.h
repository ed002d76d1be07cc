// The instrument's keys for a dialog's row of parameter controls: F1, F2 ... choose one, its key again changes its
// step, the arrows step it. The dialog owns this beside the controls and hands it its messages.
#pragma once

#include <optional>
#include <vector>

#include "platform/WindowHandle.h"

class CParamControl;

class ParamKeys {
 public:
    void Add(CParamControl& control);  // it gets the next key, and shows its picture
    void Clear();
    void Select(size_t key);  // from 0; one that doesn't exist changes nothing
    void Deselect();

    // WMU_KEY and WMU_PARAM_SELECTED. False: not meant for the controls.
    bool OnMessage(int message, WParam wParam);

 private:
    bool OnKey(WParam key);

    std::vector<CParamControl*> m_controls;
    std::optional<size_t> m_selected;
};
