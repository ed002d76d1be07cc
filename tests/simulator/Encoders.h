// The instrument's list of position encoders and the wheel that is plugged in. The wheel gives 20 ticks for each mm,
// whatever the client believes; the position that is reported is ticks x the working ratio. Owned by the session: the
// list outlives a client.
#pragma once

#include <QByteArray>
#include <QString>
#include <vector>

namespace sim {

class Check;
class Log;
class Travel;

class Encoders {
 public:
    Encoders(Travel& travel, Log& log);

    QByteArray GetNames() const;
    QByteArray GetList() const;

    void Reset();
    void Add(const QByteArray& payload);
    void Remove(const QByteArray& payload);
    void Rename(const QByteArray& payload);
    void Select(const QByteArray& payload);      // its stored ratio becomes the working one
    void SetRatio(const QByteArray& payload);    // the working one only
    void StoreRatio(const QByteArray& payload);  // the stored one only

    struct Reading {
        float position;  // mm
        int32_t ticks;
        double place;  // where the probe truly is
    };
    Reading Read() const;

 private:
    struct Encoder {
        QString name;
        float ratio;  // mm per tick
    };
    using Entry = std::vector<Encoder>::iterator;

    Entry Find(Check& check, const QString& name);
    Entry FindOwn(Check& check, const QString& name);  // any but the first, which is the instrument's
    void CheckNewName(Check& check, const QString& name) const;

    Travel& m_travel;
    Log& m_log;
    std::vector<Encoder> m_list;
    float m_workingRatio;
};

}  // namespace sim
