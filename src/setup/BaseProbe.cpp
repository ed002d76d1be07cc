#include "setup/BaseProbe.h"

#include "base/LDBReader.h"

void CBaseProbe::SetExtenderType(int type) {
    const int actual = m_actualElements;
    m_extender = type;
    SetNumOfElem(std::min(actual / GetElementGrouping(), MaxElements));
    m_actualElements = actual;
}

QString CBaseProbe::GetProbeTypeText(int extenderType) {
    switch (extenderType) {
        case NoExtender:
            return LangText(Text::Off);
        case ExtenderOfTwo:
            return QStringLiteral("QP032");
        case ExtenderOfFour:
            return QStringLiteral("QP016");
        default:
            return {};
    }
}
