// Little-endian integers, floats and texts in the payloads of the simulated instrument.
// The reader stops at the end of its bytes and remembers that it did.
#pragma once

#include <QByteArray>
#include <QString>
#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>

namespace sim {

static_assert(std::endian::native == std::endian::little, "payloads are built by copying values");

class ByteReader {
 public:
    explicit ByteReader(const QByteArray& bytes) : m_bytes(bytes) {}

    template <typename T>
    requires std::integral<T> || std::floating_point<T> T Take() {
        T value{};
        if (m_at + qsizetype(sizeof(T)) > m_bytes.size()) {
            m_failed = true;
            return value;
        }
        std::memcpy(&value, m_bytes.constData() + m_at, sizeof(T));
        m_at += qsizetype(sizeof(T));
        return value;
    }

    // UTF-16 text with its final zero; without one inside the payload the reader fails.
    QString TakeName() {
        QString name;
        for (;;) {
            const auto unit = Take<uint16_t>();
            if (m_failed || unit == 0) return name;
            name.append(QChar(unit));
        }
    }

    bool IsComplete() const { return !m_failed && m_at == m_bytes.size(); }

 private:
    const QByteArray& m_bytes;
    qsizetype m_at = 0;
    bool m_failed = false;
};

template <typename T>
void Put(QByteArray& bytes, T value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(T));
}

template <typename T>
void Overwrite(QByteArray& bytes, qsizetype offset, T value) {
    std::memcpy(bytes.data() + offset, &value, sizeof(T));
}

inline void PutName(QByteArray& bytes, const QString& name) {
    bytes.append(reinterpret_cast<const char*>(name.utf16()), (name.size() + 1) * 2);
}

template <typename T>
T ValueAt(const QByteArray& bytes, qsizetype offset) {
    T value{};
    std::memcpy(&value, bytes.constData() + offset, sizeof(T));
    return value;
}

}  // namespace sim
