#include "platform/File.h"

#include <QBuffer>
#include <QFile>
#include <QSaveFile>

#include "platform/Paths.h"

FileReader::FileReader(const QString& path) : m_device(std::make_unique<QFile>(Paths::ToNative(path))) {
    m_ok = m_device->open(QIODevice::ReadOnly) && !m_device->isSequential();
}

FileReader::FileReader(QByteArray bytes) {
    auto buffer = std::make_unique<QBuffer>();
    buffer->setData(std::move(bytes));
    m_ok = buffer->open(QIODevice::ReadOnly);
    m_device = std::move(buffer);
}

FileReader::~FileReader() = default;
FileReader::FileReader(FileReader&& other) noexcept
    : m_device(std::move(other.m_device)), m_ok(std::exchange(other.m_ok, false)) {}

qint64 FileReader::Size() const {
    return m_device && m_device->isOpen() ? m_device->size() : 0;
}
qint64 FileReader::Position() const {
    return m_device && m_device->isOpen() ? m_device->pos() : 0;
}

bool FileReader::Seek(qint64 position) {
    if (m_ok) m_ok = position >= 0 && position <= Size() && m_device->seek(position);
    return m_ok;
}

bool FileReader::ReadRaw(void* to, qint64 count) {
    if (count <= 0) {
        if (count < 0) m_ok = false;
        return m_ok;
    }
    if (m_ok) m_ok = m_device->read(static_cast<char*>(to), count) == count;
    if (!m_ok) std::memset(to, 0, static_cast<size_t>(count));
    return m_ok;
}

QByteArray FileReader::ReadBytes(qint64 count) {
    if (!Has(count)) return {};
    QByteArray bytes(count, Qt::Uninitialized);
    return ReadRaw(bytes.data(), count) ? bytes : QByteArray();
}

bool FileReader::Has(qint64 count, qint64 size) {
    if (m_ok) m_ok = count >= 0 && size >= 0 && (size == 0 || count <= Left() / size);
    return m_ok;
}

FileWriter::FileWriter(const QString& path) : m_device(std::make_unique<QSaveFile>(Paths::ToNative(path))) {
    m_ok = m_device->open(QIODevice::WriteOnly);
}

FileWriter::FileWriter() : m_device(std::make_unique<QBuffer>()) {
    m_ok = m_device->open(QIODevice::WriteOnly);
}

FileWriter::~FileWriter() = default;

qint64 FileWriter::Position() const {
    return m_device->isOpen() ? m_device->pos() : 0;
}

void FileWriter::Seek(qint64 position) {
    if (m_ok) m_ok = position >= 0 && position <= m_device->size() && m_device->seek(position);
}

void FileWriter::WriteRaw(const void* from, qint64 count) {
    if (count < 0) m_ok = false;
    if (m_ok && count > 0) m_ok = m_device->write(static_cast<const char*>(from), count) == count;
}

bool FileWriter::Commit() {
    auto* file = qobject_cast<QSaveFile*>(m_device.get());
    if (!file || !file->isOpen()) return m_ok && !file;
    if (!m_ok) file->cancelWriting();
    m_ok = file->commit() && m_ok;
    return m_ok;
}

QByteArray FileWriter::Bytes() const {
    const auto* buffer = qobject_cast<const QBuffer*>(m_device.get());
    return buffer ? buffer->data() : QByteArray();
}
