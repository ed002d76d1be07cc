// The live C-scan screen: records a weld by time or encoder, shows the strips while they grow, and saves them. The main
// dialog makes it after the live B-scan. A recording lives in memory alone until it is saved as a result: nothing here
// throws it away without a question.
#pragma once

#include "ascan/AScanPainter.h"
#include "cscan/CScanCollection.h"
#include "cscan/ScanRecord.h"
#include "platform/Static.h"
#include "platform/SystemInfo.h"
#include "screens/BScanViews.h"
#include "screens/LiveScreen.h"
#include "screens/PaletteChoice.h"
#include "screens/ScanPlanPanel.h"
#include "screens/ScanSaver.h"
#include "ui/MyMenuBar.h"

class CDLG_CScan : public CLiveScreen {
 public:
    enum ControlId {
        IdEncodersLabel = 1010,
        IdClose = 1021,
        IdAScan = 1022,
        IdSave = 1023,
        IdMarker = 1035,
        IdColoring = 1088,
        IdStart = 1104,  // also Stop and Clear
        IdColoringLabel = 1105,
        IdStrips = 1108,
        IdPosition = 1109,
        IdAmplitude = 1183,
        IdDistance = 1184
    };
    enum MenuCommand {
        MenuSave = 32934,
        MenuClear = 32935,
        MenuBack = 32936,
        MenuAmplitude = 32939,
        MenuDistance = 32940,
        MenuLinear = 32960,
        MenuDecibel = 32961
    };

    // What the screen asks of its computer.
    struct Machine {
        std::function<int64_t()> microseconds = SystemInfo::CounterMicroseconds;
        std::function<uint64_t()> freeMemory = SystemInfo::FreeMemoryBytes;  // 0: unknown
    };

    explicit CDLG_CScan(CWnd* parent) : CDLG_CScan(parent, Machine()) {}
    CDLG_CScan(CWnd* parent, Machine machine);
    ~CDLG_CScan() override { DestroyWindow(); }

    bool CanClose() override;  // never while a scan runs
    void LoadTexts() override;
    void SetFonts() override;
    void LayOut() override;

    const CScanRecord& GetScan() const { return m_scan; }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnLeaving() override;
    void OnFrame(INCOMING_DATA& frame) override;
    void OnConvBlock() override;
    void AskForNextFrame() override;
    void OnTrigger() override;
    void OnTimer(int id) override;
    void OnCommand(int id, int code, CWnd* control) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;
    void OnMouseWheel(int steps, QPoint) override { m_strips.ScrollLines(-steps); }
    void OnPaint(QPainter& painter) override;
    ControlColors OnCtlColor(const CWnd& control) override;
    bool event(QEvent* event) override;

 private:
    enum Timer { NextFrameTimer = 1, WatchTimer, MemoryMessageTimer, EncoderMessageTimer };
    struct MenuItems {
        MENUBAR_ITEM *save, *clear, *back, *mapping, *overlapColoring;
    };

    // LiveCScan.cpp: opening, closing, input
    void OpenScan();
    void Close();
    void KeepUnsaved();
    void KeepUnsavedOnExit();
    void OnButton(int id);
    void OnKey(int key);
    void OnPlanChanged(WParam item);
    void ShowMapping(bool amplitude);
    void ColorOverlaps(bool dac);
    void LatchMarker(bool on);
    void ShowPosition(char letter, float millimetres);

    // LiveCScanLayout.cpp
    void MakeMenu();
    void ShowState();
    void EnableStart();

    // LiveCScanRecording.cpp
    bool IsInReview() const { return m_recorder.GetState() == CScanRecorder::Review; }
    void PressStart();
    void Start();
    void Stop();
    void Clear();
    bool MayDropScan();
    void FollowRecorder();
    void ShowFrame(INCOMING_DATA& frame);
    bool Record(const INCOMING_DATA& frame, const CScanRecorder::Step& step);
    bool TakeGap();  // since the last recorded frame; each one is told once
    bool IsLate(std::chrono::duration<double> pause) const;
    bool AskForAnswer();
    void TakeAnswer();  // what comes now was heard after the gap, and after the encoder's reset
    bool CountsFromOldZero(const INCOMING_DATA& record) const;
    bool IsInBacklog(const INCOMING_DATA& record) const;
    bool TakeChannelGap();              // likewise, between the blocks
    std::optional<float> PlaceBlock();  // that has just come; none: it must not be stored
    void StoreLastChannelLines();
    void ShowCountdown(double seconds);
    void WatchMachine();
    bool CheckMemory(bool withScan);
    void TellMemoryShort();

    const Machine m_machine;
    CScanRecorder m_recorder;
    CScanRecord m_scan;
    bool m_framesFit = false;  // frames come, with an encoder's position where the scan needs one
    bool m_memoryShort = false, m_memoryTold = false;
    bool m_frameWaited = false, m_blockWaited = false;  // for the program, the last ones
    bool m_processorBusy = false, m_frameWaits = false;
    bool m_blockCame = false;   // of the conventional channels, during this recording
    int m_gaps = 0;             // between the frames, until the last one that was stored
    int m_channelGaps = 0;      // between the blocks of the conventional channels
    int64_t m_lastFrameAt = 0;  // microseconds; the last frame
    int64_t m_backlogEnd = 0;   // likewise; until then frames may be from before the last gap
    int64_t m_newSince = 0;     // and those received before this, on the clock of INCOMING_DATA
    int64_t m_resetAt = 0;      // likewise: the encoder's, for this recording
    bool m_followsBacklog = false;
    bool m_blockIsOld = false;  // the next one was under way when the program stood still
    bool m_layoutDue = false;

    CMyMenuBar m_menu;
    MenuItems m_menuItems{};
    CScanPlanPanel m_plan{*this};
    CAScanPainter m_aScan;
    CCTL_CScanCollection m_strips;
    CStatic m_position;
    CButton m_amplitude{ButtonKind::RadioButton}, m_distance{ButtonKind::RadioButton};
    CSmallButton m_close, m_save, m_marker, m_start;
    CPaletteChoice m_palette{*this, IdColoring};
    std::optional<BScanViews> m_views;  // these two while the screen is open
    std::optional<ScanSaver> m_saver;
};
