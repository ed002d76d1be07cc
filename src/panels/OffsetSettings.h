// Asks how far the probe of each conventional channel lies ahead of the phased-array probes; AskChannelOffsets runs it.
// The channels get their offsets with Done, or by an external trigger: nobody may be looking at the screen.
#pragma once

#include "link/DataTarget.h"
#include "platform/Static.h"
#include "ui/CaptionDialog.h"
#include "ui/ParamControl.h"
#include "ui/ParamKeys.h"

class AcquisitionHub;
class CConvPulrec;

QStringList ListOffset(const CConvPulrec& channel);  // for reports: "Offset=-15 mm"; nothing when it isn't known

class CDLG_OffsetSettings : public CDialogNC {
 public:
    enum ControlId { IdFirstOffset = 1138, IdDone = 1144, IdFirstName = 1145 };
    static constexpr int PlaceCount = 6;

    explicit CDLG_OffsetSettings(const AcquisitionHub& hub);
    ~CDLG_OffsetSettings() override { DestroyWindow(); }

    void OnOK() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    struct Place {
        CConvPulrec* channel = nullptr;
        QString name;
        CPulrecParam offset;
        CStatic label;
        CParamControl control;
    };

    void LayOut();

    std::array<Place, PlaceCount> m_places;  // the two pulse-echo slots, then the TOFD channels that exist
    ParamKeys m_keys;
    std::optional<DataTarget> m_target;
    CSmallButton m_done;
};
