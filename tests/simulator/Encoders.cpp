#include "Encoders.h"

#include <algorithm>
#include <cmath>

#include "Bytes.h"
#include "Check.h"
#include "Travel.h"

namespace sim {

namespace {

constexpr double TicksPerMm = 20;
constexpr float TrueRatio = float(1 / TicksPerMm);

// A wheel that is mounted the other way round has a negative one.
void CheckRatio(Check& check, float ratio) {
    check.That(std::isfinite(ratio) && ratio != 0, QStringLiteral("ratio %1").arg(ratio));
}

}  // namespace

Encoders::Encoders(Travel& travel, Log& log)
    : m_travel(travel), m_log(log), m_list{{"Default", TrueRatio}, {"ENC1", TrueRatio}}, m_workingRatio(TrueRatio) {}

QByteArray Encoders::GetNames() const {
    QByteArray payload;
    Put(payload, int16_t(m_list.size()));
    for (const Encoder& encoder : m_list) PutName(payload, encoder.name);
    return payload;
}

QByteArray Encoders::GetList() const {
    QByteArray payload;
    Put(payload, int16_t(m_list.size()));
    for (const Encoder& encoder : m_list) {
        Put(payload, encoder.ratio);
        PutName(payload, encoder.name);
    }
    return payload;
}

Encoders::Entry Encoders::Find(Check& check, const QString& name) {
    const auto found = std::find_if(m_list.begin(), m_list.end(), [&](const Encoder& e) { return e.name == name; });
    check.That(found != m_list.end(), "none is named " + name);
    return found;
}

Encoders::Entry Encoders::FindOwn(Check& check, const QString& name) {
    const auto found = Find(check, name);
    check.That(found != m_list.begin(), "the first one is reserved");
    return found;
}

void Encoders::CheckNewName(Check& check, const QString& name) const {
    const bool isFree = std::none_of(m_list.begin(), m_list.end(), [&](const Encoder& e) { return e.name == name; });
    check.That(!name.isEmpty(), "no name").That(isFree, "there is one named " + name);
}

void Encoders::Reset() {
    m_travel.Reset();
}

void Encoders::Add(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    const auto ratio = reader.Take<float>();
    Check check(m_log, "new encoder");
    check.That(reader.IsComplete(), "bad payload");
    CheckNewName(check, name);
    CheckRatio(check, ratio);
    if (check) m_list.push_back({name, ratio});
}

void Encoders::StoreRatio(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    const auto ratio = reader.Take<float>();
    Check check(m_log, "encoder to calibrate");
    const auto encoder = Find(check.That(reader.IsComplete(), "bad payload"), name);
    CheckRatio(check, ratio);
    if (check) encoder->ratio = ratio;
}

void Encoders::Remove(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    Check check(m_log, "encoder to remove");
    const auto encoder = FindOwn(check.That(reader.IsComplete(), "bad payload"), name);
    if (check) m_list.erase(encoder);
}

void Encoders::Rename(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString oldName = reader.TakeName();
    const QString newName = reader.TakeName();
    Check check(m_log, "encoder to rename");
    const auto encoder = FindOwn(check.That(reader.IsComplete(), "bad payload"), oldName);
    if (newName != oldName) CheckNewName(check, newName);
    if (check) encoder->name = newName;
}

void Encoders::Select(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    Check check(m_log, "encoder to select");
    const auto encoder = Find(check.That(reader.IsComplete(), "bad payload"), name);
    if (check) m_workingRatio = encoder->ratio;
}

void Encoders::SetRatio(const QByteArray& payload) {
    const auto ratio = ValueAt<float>(payload, 0);
    Check check(m_log, "working encoder");
    CheckRatio(check, ratio);
    if (check) m_workingRatio = ratio;
}

Encoders::Reading Encoders::Read() const {
    const double place = m_travel.GetPlace();
    const auto ticks = int32_t(std::lround(place * TicksPerMm));
    return {float(ticks) * m_workingRatio, ticks, place};
}

}  // namespace sim
