// What every phased-array probe has: its name, its elements, and the extender that groups them into channels.
#pragma once

#include "setup/ParamCollection.h"

class CBaseProbe : public CParamCollection {
 public:
    static constexpr int MaxElements = 64;
    using CParamCollection::CParamCollection;

    const QString& GetName() const { return m_name; }
    void SetProbeName(const QString& name) { m_name = name; }

    int GetActualElementCount() const { return m_actualElements; }
    int GetExtenderType() const { return m_extender; }  // 0 none, 1 and 2 group the elements
    void SetExtenderType(int type);                     // the element count follows
    int GetElementGrouping() const { return m_extender == 1 ? 2 : m_extender == 2 ? 4 : 1; }
    int CountPhysicalElements() const { return m_extender != 0 ? m_actualElements : GetNumOfElem(); }
    static QString GetProbeTypeText(int extenderType);

    virtual int GetNumOfElem() const = 0;
    virtual void SetNumOfElem(int count) = 0;

 protected:
    QString m_name;
    int m_actualElements = MaxElements;
    int m_extender = 0;
};
