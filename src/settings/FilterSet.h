// Sets the filters of a map on a picture of its colours: the weakest amplitude that is shown, and the depths between
// which it looks. AskMapFilter runs it. A marker's button takes it up, the next touch on the bar puts it there; the
// mouse can also drag it by its triangle.
#pragma once

#include "platform/Static.h"
#include "platform/Surface.h"
#include "settings/FilterMarkers.h"
#include "ui/CaptionDialog.h"
#include "ui/SmallButton.h"

class CDLG_FilterSet : public CDialogNC {
 public:
    enum ControlId {
        IdApply = 1046,
        IdTopCut,
        IdBottomCut,
        IdAmplitude,
        IdAmplitudeValue = 1064,
        IdTopCutValue,
        IdBottomCutValue,
        IdCancel = 1076
    };
    static constexpr QRect PictureRect{5, 5, 560, 190};

    CDLG_FilterSet(const ScanSetup& setup, const FilterScale& scale, const MapFilter& now);
    ~CDLG_FilterSet() override { DestroyWindow(); }

    MapFilter GetFilter() const { return m_markers.GetFilter(); }

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnPaint(QPainter& painter) override;
    ControlColors OnCtlColor(const CWnd& control) override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;
    void OnLButtonDown(QPoint point) override;
    void OnMouseMove(QPoint point, Qt::MouseButtons buttons) override;
    void OnLButtonUp(QPoint) override { EndDrag(); }
    void OnRButtonUp(QPoint) override { CancelDrag(); }
    void OnCaptureLost() override;
    void OnActivate(bool active) override;

 private:
    using Marker = FilterMarkers::Marker;
    struct Drag {
        Marker marker;
        FilterMarkers before;
    };

    double DecibelAt(double share) const;  // 0 the strongest level, 1 the weakest
    QString FormatDepth(double depth) const;
    void DrawBar(const FilterScale& scale);
    void DrawScales(const FilterScale& scale);
    void DrawMarker(QPainter& painter, Marker marker) const;
    void ShowMarkers();

    void PickUp(Marker marker);
    void BeginDrag(Marker marker, const QRect& band);
    void EndDrag();
    void CancelDrag();

    const ScanSetup& m_setup;
    bool m_dac;
    FilterMarkers m_markers;
    std::optional<Drag> m_drag;
    ScreenSurface m_picture;  // without the markers

    std::array<CSmallButton, 3> m_buttons;  // by marker
    std::array<CStatic, 3> m_values;
    CSmallButton m_cancel, m_apply;
};
