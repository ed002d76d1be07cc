// The A-scan of one TOFD channel beside the overlap, with a selector when there are several. It shows the hub's
// conventional TOFD channels, or without any the phased-array records. BScanTiles owns it.
#pragma once

#include "ascan/AScanPainter.h"
#include "link/Tofd.h"
#include "platform/Static.h"
#include "ui/MultiOptnSelector.h"

class AcquisitionHub;
class CPrinter;

class CTofdPane : public CWnd {
 public:
    using Records = std::array<std::unique_ptr<CTofd>, 4>;
    enum ControlId { IdAScan = 768, IdLabel = 769, IdSelector = 770 };
    static constexpr int Width = 200;

    CTofdPane(const AcquisitionHub& hub, const Records& records) : m_hub(hub), m_records(records) {}
    ~CTofdPane() override { DestroyWindow(); }

    int CountChannels() const;
    void ShowTrace();  // the A-scan that the chosen channel or record holds
    void Print(CPrinter& printer);

 protected:
    void OnAttach() override;
    void OnSize(int width, int height) override;
    ControlColors OnCtlColor(const CWnd& control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    bool IsOccupied(int slot) const;

    const AcquisitionHub& m_hub;
    const Records& m_records;
    int m_slot = 0;
    CAScanPainter m_aScan;
    CStatic m_label;
    CCTL_MultiOptnSelector m_selector;
};
