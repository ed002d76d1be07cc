// Runs one viewer dialog beside the others: a window of its own that leaves the program usable. The browser starts one
// for each file that it opens; DialogTree keeps it.
#pragma once

#include "ui/BaseDialog.h"

class CPPThread {
 public:
    // Opens the dialog above the main window; it closes when `owner` does. When it ends of itself, the main window
    // (the owner's top-level window) gets WMU_THREAD_DONE with the object and removes it from the DialogTree. That
    // message comes also when the dialog ended while it opened.
    static CPPThread* Start(OwnedWindow<CBaseDialog> dialog, CWnd& owner);

    CBaseDialog* GetDialog() const { return m_dialog.get(); }
    int GetResult() const { return m_result; }

 private:
    explicit CPPThread(OwnedWindow<CBaseDialog> dialog) : m_dialog(std::move(dialog)) {}
    void Ended(int result);

    OwnedWindow<CBaseDialog> m_dialog;
    WindowHandle m_mainWindow;
    int m_result = 0;
};
