// The three markers on the colour bar of the filter dialog, which owns this: where they stand, how far each may go, and
// which filter they mean. Places are columns of the dialog's picture.
#pragma once

#include <array>
#include <utility>

#include "settings/MapDialogs.h"

class FilterMarkers {
 public:
    enum Marker { Amplitude, TopCut, BottomCut };
    static constexpr Marker All[] = {Amplitude, TopCut, BottomCut};
    static constexpr int FirstCell = 22, CellWidth = 2;  // of the colours, one cell for each level

    FilterMarkers(float start, float end, const MapFilter& filter);

    bool CanMove(Marker marker) const { return marker == Amplitude || m_end > m_start; }
    int GetPlace(Marker marker) const { return m_places[marker]; }
    std::pair<int, int> GetReach(Marker marker) const;  // first and last place; the cuts never cross
    void Move(Marker marker, int place);                // as far as it may go

    MapFilter GetFilter() const;

 private:
    float DepthAt(int place) const;

    float m_start, m_end;
    std::array<int, 3> m_places;
};
