// Stored B-scans and sets, and their reviews with the parts laid open. For tests and the benchmark.
#pragma once

#include <QApplication>
#include <QMouseEvent>

#include "../bscan/TileScreen.h"
#include "base/WorkFolders.h"
#include "platform/Paths.h"
#include "platform/UiHost.h"
#include "postproc/BScanReview.h"
#include "postproc/BScanSetReview.h"

inline QString WriteScanFile(const QString& name, int kind, const std::function<void(ScanSetup&)>& change = {},
                             const SampleSector& sector = {}) {
    const QString path = "C:\\" + name + '.' + GetScanFileKind(kind).extension;
    const auto setup = MakeSampleScan({.kind = kind, .side = SideWest, .mode = ScanMode::BScan}, sector);
    setup->GetPulrec()->SetGain(30);
    setup->GetMeasure()->SetItem(CBaseMeasure::aSwitch, 1);
    if (change) change(*setup);
    if (!WriteSampleScan(path, *setup)) qFatal("The sample scan can't be written");
    return path;
}

// Copies of one scan, named as in a set.
inline WriteResult WriteSetFile(const QString& path, const QString& scan, const QStringList& names,
                                const BScanSetData& data = {}) {
    CWorkFolders::CreateAll();
    AcquisitionHub hub;
    return WriteBScanSet(path, {hub, data, [&](const QString& folder) {
                                    WriteResult result = WriteResult::Done();
                                    for (const QString& name : names)
                                        if (result) result = Paths::CopyFile(scan, Paths::Join(folder, name));
                                    return result;
                                }});
}

inline const QStringList SixScans{"1WEST-a.msb", "2WEST-b.msb", "3WEST-c.msb",
                                  "4EAST-d.msb", "5EAST-e.msb", "6EAST-f.msb"};

// A finger: no move before the press, none before the release.
inline void Swipe(CWnd& window, QPoint from, QPoint to) {
    for (const bool down : {true, false}) {
        const QPoint place = window.ClientToScreen(down ? from : to);
        QMouseEvent event(down ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease, window.mapFromGlobal(place),
                          place, Qt::LeftButton, down ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
        QApplication::sendEvent(&window, &event);
    }
}

class ScanReview : public CDLG_BScanReview {
 public:
    explicit ScanReview(const QString& path) : CDLG_BScanReview(path) { CreateModeless(nullptr); }

    template <class Control = CWnd>
    Control& Get(int id) const {
        return dynamic_cast<Control&>(*GetChild(id));
    }
    CCTLT_BScan& View() const { return Get<CCTLT_BScan>(IdView); }
    ScanSetup& Setup() const { return *View().GetSetup(); }
    const MENUBAR_ITEM& Item(int id) const { return *Get<CMyMenuBar>(IdMenu).Find(id); }
    CParamControl& GainControl() const { return Get<CParamControl>(IdFirstParam); }
    float Gain() const { return Setup().GetPulrec()->GetValue(CPulrec::Gain); }
    QStringList Texts(int id) const { return {GetItemText(id), GetItemText(id + 1), GetItemText(id + 2)}; }

    // On the middle beam, at that share of its way. Its strongest echo lies half-way.
    void TapBeam(double share) {
        const CRaysManager& rays = *Setup().GetRaysManager();
        const QPoint point = View().WorldToClient(PointOnRay(*rays.GetRay(rays.GetRayCount() / 2), share)).value();
        Swipe(View(), point, point);
    }
    void Measure(int command) {
        SendCommand(command);
        TapBeam(0.1);
        TapBeam(0.4);
    }
};
