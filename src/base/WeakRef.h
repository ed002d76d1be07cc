// A pointer that answers none once its object is gone: windows, set-ups and channels know each other, and are deleted
// in any order. GUI thread only.
#pragma once

#include <memory>

// Base of everything that a WeakRef can point at.
class WeakTarget {
 public:
    WeakTarget(const WeakTarget&) = delete;
    WeakTarget& operator=(const WeakTarget&) = delete;

 protected:
    WeakTarget() = default;
    ~WeakTarget() = default;

 private:
    template <class T>
    friend class WeakRef;
    std::shared_ptr<int> m_life = std::make_shared<int>(0);
};

template <class T>
class WeakRef {
 public:
    WeakRef() = default;
    WeakRef(T* target) : m_target(target) {
        if (target) m_life = static_cast<const WeakTarget*>(target)->m_life;
    }
    T* Get() const { return m_life.expired() ? nullptr : m_target; }
    T* operator->() const { return Get(); }
    explicit operator bool() const { return Get() != nullptr; }

 private:
    T* m_target = nullptr;
    std::weak_ptr<int> m_life;
};
