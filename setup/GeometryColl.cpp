#include "setup/GeometryColl.h"

void CGeometryColl::CopyFrom(const CParamCollection& other) {
    const auto* geometry = dynamic_cast<const CGeometryColl*>(&other);
    if (!geometry) return;
    CParamCollection::CopyFrom(other);
    m_customPoints = geometry->m_customPoints;
    m_pointCount = geometry->m_pointCount;
    m_points = geometry->m_points;
}

void CGeometryColl::PullIntoLimits() {
    for (int i = 0; i < GetCount(); ++i) ForceItemValue(i, GetValue(i));
}

void CGeometryColl::AllocPoints(int count) {
    if (count < 1 || count > 100) return;
    m_points.assign(static_cast<size_t>(count), {});
    m_pointCount = count;
}

void CGeometryColl::SetPointCount(bool custom, int count) {
    m_customPoints = custom && count > 0;
    AllocPoints(m_customPoints ? count : DefaultPointCount);
}
