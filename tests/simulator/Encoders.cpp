#include "Encoders.h"

#include <algorithm>
#include <cmath>

#include "Bytes.h"
#include "Log.h"

namespace sim {

Encoders::Encoders(Log& log) : m_log(log), m_list{{"Default", 0.1F}, {"ENC1", 0.05F}} {
    m_clock.start();
}

QByteArray Encoders::GetNames() const {
    QByteArray payload;
    Put(payload, int16_t(m_list.size()));
    for (const Encoder& encoder : m_list) {
        PutName(payload, encoder.name);
    }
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

Encoders::Encoder* Encoders::Find(const QString& name) {
    const auto found = std::find_if(m_list.begin(), m_list.end(), [&](const Encoder& e) { return e.name == name; });
    if (found == m_list.end()) {
        m_log.Note(QStringLiteral("no encoder named ") + name);
        return nullptr;
    }
    return &*found;
}

void Encoders::Add(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    const auto ratio = reader.Take<float>();
    if (!reader.IsComplete()) {
        m_log.Violation(QStringLiteral("new encoder: bad payload"));
        return;
    }
    m_list.push_back({name, ratio});
}

void Encoders::StoreRatio(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    const auto ratio = reader.Take<float>();
    if (!reader.IsComplete()) {
        m_log.Violation(QStringLiteral("encoder ratio: bad payload"));
    } else if (Encoder* encoder = Find(name)) {
        encoder->ratio = ratio;
    }
}

void Encoders::Remove(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    if (!reader.IsComplete()) {
        m_log.Violation(QStringLiteral("encoder to remove: bad payload"));
    } else if (const Encoder* encoder = Find(name)) {
        m_list.erase(m_list.begin() + (encoder - m_list.data()));
        m_selected = 0;
    }
}

void Encoders::Rename(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString oldName = reader.TakeName();
    const QString newName = reader.TakeName();
    if (!reader.IsComplete()) {
        m_log.Violation(QStringLiteral("encoder to rename: bad payload"));
    } else if (Encoder* encoder = Find(oldName)) {
        encoder->name = newName;
    }
}

void Encoders::Select(const QByteArray& payload) {
    ByteReader reader(payload);
    const QString name = reader.TakeName();
    if (!reader.IsComplete()) {
        m_log.Violation(QStringLiteral("encoder to select: bad payload"));
    } else if (const Encoder* encoder = Find(name)) {
        m_selected = size_t(encoder - m_list.data());
    }
}

void Encoders::SetRatio(const QByteArray& payload) {
    if (m_selected < m_list.size()) {
        m_list[m_selected].ratio = ValueAt<float>(payload, 0);
    }
}

float Encoders::GetPosition(double speed) const {
    return float(speed * double(m_clock.elapsed()) / 1000.0);
}

int32_t Encoders::GetTicks(double speed) const {
    const float ratio = m_selected < m_list.size() ? m_list[m_selected].ratio : 0.0F;
    return ratio > 0.0F ? int32_t(std::lround(GetPosition(speed) / ratio)) : 0;
}

}  // namespace sim
