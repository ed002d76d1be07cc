// The settings of the current user: a tree of keys ("Software\KORVEL") with typed values, kept in one file and saved
// atomically. Key and value names are compared without regard to case. Used on the GUI thread.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <cstdint>
#include <memory>
#include <optional>

class RegistryStore;

// An open key. Reading tells a missing value (none) from a stored one; a value of another type counts as missing.
class RegistryKey {
 public:
    std::optional<QString> ReadText(const QString& name) const;
    std::optional<uint32_t> ReadDword(const QString& name) const;
    std::optional<QByteArray> ReadBinary(const QString& name) const;
    QString Text(const QString& name, const QString& otherwise = {}) const {
        return ReadText(name).value_or(otherwise);
    }
    uint32_t Dword(const QString& name, uint32_t otherwise = 0) const { return ReadDword(name).value_or(otherwise); }

    void WriteText(const QString& name, const QString& value);
    void WriteDword(const QString& name, uint32_t value);
    void WriteBinary(const QString& name, const QByteArray& value);

 private:
    friend class Registry;
    RegistryKey(std::shared_ptr<RegistryStore> store, QString path)
        : m_store(std::move(store)), m_path(std::move(path)) {}
    std::shared_ptr<RegistryStore> m_store;
    QString m_path;
};

class Registry {
 public:
    static std::optional<RegistryKey> Open(const QString& path);  // none: the key does not exist
    static RegistryKey Create(const QString& path);               // made when missing
    static void DeleteSubKeys(const QString& path);               // the key's own values stay

    // Writes what changed; also done by itself shortly after a change and at the program's end. False: not written.
    static bool Flush();
    // Takes another settings file (native path); tests give each test its own. A damaged file is kept beside the new
    // one.
    static void UseFile(const QString& nativePath);
    // True once after a damaged settings file was replaced by defaults.
    static bool TakeDamageNotice();
};
