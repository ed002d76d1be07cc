#include "setup/GeometryColl.h"

#include "platform/File.h"

void CGeometryColl::CopyFrom(const CParamCollection& other) {
    const auto* geometry = dynamic_cast<const CGeometryColl*>(&other);
    if (!geometry) return;
    CParamCollection::CopyFrom(other);
    m_points = geometry->m_points;
}

void CGeometryColl::Write(bool withSteps, FileWriter& file) const {
    CParamCollection::Write(withSteps, file);
    file.Write<int32_t>(m_extendedROI);
}

void CGeometryColl::ReadBlock(FileReader& file, bool hasExtendedROI) {
    const bool withSteps = file.Read<int32_t>() != 0;
    const int count = hasExtendedROI ? GetCount() : GetCount() - 1;
    for (int i = 0; i < count; ++i) GetItem(i)->Read(file, withSteps);
    if (hasExtendedROI)
        m_extendedROI = file.Read<int32_t>() != 0;
    else
        SetExtendedROI(0);
}

void CGeometryColl::PullIntoLimits() {
    for (int i = 0; i < GetCount(); ++i) ForceItemValue(i, GetValue(i));
}

void CGeometryColl::AllocPoints(int count) {
    if (count < 1 || count > 100) return;
    m_points.assign(static_cast<size_t>(count), {});
}

void CGeometryColl::SetPointCount(bool custom, int count) {
    AllocPoints(custom && count > 0 ? count : DefaultPointCount);
}
