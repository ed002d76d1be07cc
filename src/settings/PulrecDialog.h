// The pulser-receiver dialog: the A-scan of one beam with all values that shape it. On a live set-up it steers the
// instrument; on a review copy it shows a file, and several may be open. Opened through PulrecScreens.h.
//
// PulrecDialog.cpp holds the window and its input, PulrecLive.cpp the instrument, PulrecDialogFiles.cpp the files.
#pragma once

#include "ascan/AScanPainter.h"
#include "link/DataTarget.h"
#include "settings/CurveBars.h"
#include "settings/GateReadout.h"
#include "settings/ParamPopup.h"
#include "settings/PulrecPages.h"
#include "settings/PulrecRules.h"
#include "settings/TofdPair.h"
#include "setup/Pulrec.h"
#include "setup/ScanSetup.h"
#include "ui/CaptionDialog.h"

struct FileQuestion;
struct INCOMING_DATA;

class CDLGT_Pulrec2D : public CDialogNC {
 public:
    CDLGT_Pulrec2D(ScanSetup& setup, const PulrecTask& task);        // live; needs the instrument session
    explicit CDLGT_Pulrec2D(std::unique_ptr<ScanSetup> reviewCopy);  // its name is the path of its file
    ~CDLGT_Pulrec2D() override { DestroyWindow(); }

    void OnOK() override;
    void OnCancel() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnActivate(bool active) override;
    void OnPaint(QPainter& painter) override;
    ControlColors OnCtlColor(const CWnd& control) override;
    bool OnKeyDown(int key) override;
    void OnTimer(int id) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnScroll(bool, ScrollCode code, int position, CWnd* bar) override { m_curves.OnScroll(code, position, bar); }
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;
    bool IsReviewCopy() const override { return m_setup.IsReviewCopy(); }

 private:
    // --- Window
    void BuildControls();
    void BuildButtons();
    void OnParamChanged(int id);
    void FollowPair();  // to where its beams have moved
    void ShowState();
    void ShowPageExtras();
    bool IsTraceHeld() const;
    void ShowHeldTrace();
    void ClearTrace();
    void ShowName(const QString& name);  // until the next change
    void MarkPictureStale();
    void OpenPopup(ParamPopup::Value value);
    void Print();

    // --- Instrument
    void GoLive();
    void LoadFreezeState();
    void OnFrame(const INCOMING_DATA& frame);
    void Leave(int result);
    void StopInstrument();

    // --- Files
    bool OpenReviewedFile();
    void RestoreChannel();
    bool Load(const QString& path);  // tells what went wrong
    void AlignToScans();
    void AlignToWall();
    void DropStoredTrace();  // live echoes follow
    FileQuestion MakeFileQuestion();
    void OpenSetupFile();
    void SaveSetupFile();
    void WriteChannelFile();

    std::unique_ptr<ScanSetup> m_reviewCopy;  // outlives the controls
    ScanSetup& m_setup;
    CPulrec& m_pulrec = *m_setup.GetPulrec();
    PulrecTask m_task;
    std::optional<TofdMeasures> m_pairMeasures;
    QString m_folder;  // of the file chosen last

    std::optional<DataTarget> m_target;  // from going live to the end
    std::optional<int> m_leaving;        // the result, while the instrument's answer is awaited
    CPulrec::Trace m_samples{};

    CAScanPainter m_aScan;
    PulrecPages m_pages{m_setup};
    CurveBars m_curves{m_pulrec};
    GateReadout m_readout;
    CSmallButton m_close, m_apply, m_open, m_save, m_print, m_freeze, m_nextPage, m_flip, m_probe;
    CSmallButton m_surfaceAlign, m_attenuation;
    OwnedWindow<ParamPopup> m_popup;
    ScreenSurface m_picture;
    bool m_pictureStale = true;
};
