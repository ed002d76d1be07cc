// ZIP archives with the traditional password encryption: folders packed into sets, and single data streams kept as an
// archive inside another file.
#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

#include "platform/File.h"

struct ZipEntry {
    QString name;  // folders are parted by "/"
    QByteArray data;
    bool compress = true;  // not worth it for what is compressed already
};

class ZipStore {
 public:
    // All files of a folder (not its sub-folders) into a new archive, replacing an old one only after success.
    static WriteResult PackFolder(const QString& folder, const QString& archive, const QString& password);
    // Only the bare names of the entries are used, so nothing leaves the folder. `maxBytes` limits what comes out in
    // all.
    static bool ExtractAll(const QString& archive, const QString& folder, const QString& password,
                           qint64 maxBytes = qint64{8} << 30);

    // An archive without a password at the writer's position. A failure also sets the writer's error flag.
    static bool WriteEntries(FileWriter& file, std::span<const ZipEntry> entries);

    // One entry as a whole archive at the writer's position. `next` gives the next piece of the data, empty at its end.
    static bool WriteStream(FileWriter& file, const QString& entry, const std::function<QByteArray()>& next);
    // Reads such an archive of `length` bytes from the reader's position. `take` gets the data piece by piece; false
    // stops it.
    static bool ReadStream(FileReader& file, qint64 length, const QString& entry,
                           const std::function<bool(const char* data, qint64 count)>& take);
};
