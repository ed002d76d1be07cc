// The instrument's position encoders: their names and ratios, and the travel of the selected one. Owned by
// the instrument.
#pragma once

#include <QByteArray>
#include <QElapsedTimer>
#include <QString>
#include <vector>

namespace sim {

class Log;

class Encoders {
 public:
    explicit Encoders(Log& log);

    QByteArray GetNames() const;
    QByteArray GetList() const;

    void Reset() { m_clock.start(); }
    void Add(const QByteArray& payload);
    void Remove(const QByteArray& payload);
    void Rename(const QByteArray& payload);
    void Select(const QByteArray& payload);
    void SetRatio(const QByteArray& payload);
    void StoreRatio(const QByteArray& payload);

    float GetPosition(double speed) const;  // mm
    int32_t GetTicks(double speed) const;

 private:
    struct Encoder {
        QString name;
        float ratio;  // mm per tick
    };

    Encoder* Find(const QString& name);

    Log& m_log;
    std::vector<Encoder> m_list;
    size_t m_selected = 0;
    QElapsedTimer m_clock;
};

}  // namespace sim
