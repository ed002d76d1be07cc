// A set of adjustable values that depend on each other. Operators change them through Decrease, Increase and SetValue,
// which run the hooks of the derived set; code changes them through SetItemValue, which doesn't. A scan set-up owns
// seven of these; without an owner a collection works by itself.
#pragma once

#include <cstdint>
#include <vector>

#include "app/base/Numbers.h"
#include "setup/PulrecParam.h"

class ScanSetup;

class CParamCollection {
 public:
    explicit CParamCollection(ScanSetup* owner = nullptr) : m_owner(owner) {}
    virtual ~CParamCollection() = default;
    CParamCollection(const CParamCollection&) = delete;
    CParamCollection& operator=(const CParamCollection&) = delete;

    // --- Changes by the operator: hooks, then OnParameterChanged. An index out of range does nothing.
    virtual void Decrease(int index);
    virtual void Increase(int index);
    virtual void SetValue(int index, float value);

    // --- Storage
    virtual uint16_t GetClassTag() const { return 1; }  // version of the file block that Write makes
    virtual void Write(bool withSteps, FileWriter& file) const;
    virtual void Read(FileReader& file, int version);
    virtual void SaveToRegistry(RegistryKey& key);
    virtual void LoadFromRegistry(const RegistryKey& key);

    virtual void SetDefaults() {}  // builds the items
    virtual void ResetToDefaults();
    virtual void Update(bool /*full*/) {}  // after loading or copying: recomputes what depends on the values
    virtual bool IsEqual(const CParamCollection& other) const;
    virtual void CopyFrom(const CParamCollection& other);  // the items keep their windows; other counts: nothing

    // --- Hooks around a step. A before-hook answers true when the step is refused, or done by the hook itself. The
    // after-hook runs in both cases, with the value from before.
    virtual bool OnBeforeDecrease(int index);
    virtual bool OnBeforeIncrease(int index);
    virtual void OnAfterDecrease(int /*index*/, float /*oldValue*/) {}
    virtual void OnAfterIncrease(int /*index*/, float /*oldValue*/) {}
    virtual void OnParameterChanged(int id);  // tells the set-up's pulser-receiver, and so the screen
    virtual void OnItemSet(int /*index*/) {}  // SetItem was asked to follow up

    // --- Items
    ScanSetup* GetOwner() const { return m_owner; }
    int GetCount() const { return static_cast<int>(m_items.size()); }
    CPulrecParam* GetItem(int index);  // none out of range
    const CPulrecParam* GetItem(int index) const { return const_cast<CParamCollection*>(this)->GetItem(index); }
    CPulrecParam* FindById(int id);  // the first one
    float GetValue(int index) const;
    int GetIntValue(int index) const { return RoundHalfAway(GetValue(index)); }
    void SetItemValue(int index, float value);    // clamped, no hooks; a disabled item stays as it is
    void ForceItemValue(int index, float value);  // the same for a disabled item, which stays disabled

    // Items by position.
    float GetItem0Value() const { return GetValue(0); }
    float GetItem4Value() const { return GetValue(4); }
    float GetItem5Value() const { return GetValue(5); }
    float GetItem7Value() const { return GetValue(7); }
    float GetItem8Value() const { return GetValue(8); }
    float GetItem9Value() const { return GetValue(9); }
    float GetItem11Value() const { return GetValue(11); }
    float GetItem14Value() const { return GetValue(14); }
    int GetItem1Int() const { return GetIntValue(1); }
    int GetItem2Int() const { return GetIntValue(2); }
    int GetItem3Int() const { return GetIntValue(3); }
    int GetItem5Int() const { return GetIntValue(5); }
    int GetItem6Int() const { return GetIntValue(6); }
    int GetItem7Int() const { return GetIntValue(7); }
    int GetItem10Int() const { return GetIntValue(10); }
    int GetItem12Int() const { return GetIntValue(12); }
    int GetItem13Int() const { return GetIntValue(13); }
    int GetItem15Int() const { return GetIntValue(15); }
    int GetItem18Int() const { return GetIntValue(18); }
    int GetItem19Int() const { return GetIntValue(19); }
    int GetItem20Int() const { return GetIntValue(20); }
    CPulrecParam* GetItem0() { return GetItem(0); }
    CPulrecParam* GetItem3() { return GetItem(3); }
    CPulrecParam* GetItem4() { return GetItem(4); }
    CPulrecParam* GetItem13() { return GetItem(13); }
    CPulrecParam* GetItem14() { return GetItem(14); }
    // With `follow` what depends on the item is recomputed (OnItemSet).
    void SetItem(int index, float value, bool follow) {
        SetItemValue(index, value);
        if (follow) OnItemSet(index);
    }
    void SetItem0(float value, bool follow = false) { SetItem(0, value, follow); }
    void SetItem7(float value, bool follow = false) { SetItem(7, value, follow); }
    void SetItem2FromShort(int16_t value, bool follow = false) { SetItem(2, value, follow); }
    void SetItem6FromShort(int16_t value, bool follow = false) { SetItem(6, value, follow); }
    void SetItem12FromShort(int16_t value, bool follow = false) { SetItem(12, value, follow); }
    void SetItem5FromInt(int value, bool follow = false) { SetItem(5, static_cast<float>(value), follow); }
    void SetItem9FromInt(int value, bool follow = false) { SetItem(9, static_cast<float>(value), follow); }

 protected:
    void CreateItems(int count);  // drops the old ones
    void DefineItem(const PARAM_DEFINITION& definition, bool shared = false);
    void WriteItems(FileWriter& file, bool withSteps) const;
    void ReadItems(FileReader& file, bool withSteps);

 private:
    ScanSetup* m_owner;
    std::vector<CPulrecParam> m_items;
};
