// The review of a B-scan set: the tiles and the overlap of the live screen, on stored scans in a hub of its own. The
// browser opens one at a time (Reviews.h).
#pragma once

#include "link/AcquisitionHub.h"
#include "link/ConvPulrec.h"
#include "postproc/ReviewWindow.h"
#include "screens/BScanTiles.h"

class CDLG_BScanPP : public CReviewWindow {
 public:
    enum ControlId { IdBack = 1081 };

    explicit CDLG_BScanPP(QString path);
    ~CDLG_BScanPP() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnSize(int width, int height) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;
    void OnScroll(bool vertical, ScrollCode code, int position, CWnd* bar) override;
    LResult OnMessage(int message, WParam first, LParam second) override;
    void OnDestroy() override;

 private:
    void ShowSet();
    void Rename(const QString& path);

    const QString m_path;
    const DeviceUpdatesOff m_silence;  // stored channels send nothing
    AcquisitionHub m_hub;
    LoadedBScanSet m_set;
    std::vector<std::unique_ptr<ScanSetup>> m_setups;
    BScanTiles m_tiles;
    CSmallButton m_back;
};
