// The base of the three dialogs that follow the position encoder: while open it is the data target, answers every
// frame and notices when the link is lost. They lie one above the other, and the topmost gets the frames.
#pragma once

#include <optional>

#include "base/Numbers.h"
#include "link/DataTarget.h"
#include "link/DeviceCommands.h"
#include "link/IncomingData.h"
#include "setup/DeviceLink.h"
#include "ui/CaptionDialog.h"

class CEncoderDialog : public CDialogNC {
 public:
    ~CEncoderDialog() override { DestroyWindow(); }

 protected:
    CEncoderDialog(const DialogTemplate& dialogTemplate, bool inch) : CDialogNC(dialogTemplate), m_inch(inch) {}

    bool IsInch() const { return m_inch; }
    static bool IsLinkUp();
    static void Command(DeviceCommandCode code, const Payload& payload = {});
    static void StartFrames();

    virtual void OnEncoderValues(const INCOMING_DATA& record) = 0;
    // A frame came without them, or the link is down; told again and again.
    virtual void OnNoEncoder() = 0;

    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnTimer(int id) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void OnFrame(const INCOMING_DATA* record);

    bool m_inch;
    std::optional<DataTarget> m_dataTarget;
};
