#include "ui/FileDate.h"

#include <sys/stat.h>

#include <QDateTime>
#include <QFile>
#include <QLocale>
#include <ctime>

std::optional<qint64> ReadFileDate(const QString& nativePath) {
    struct stat status {};
    if (stat(QFile::encodeName(nativePath).constData(), &status) != 0) return {};
    return status.st_mtime;
}

QString FormatFileDate(qint64 seconds) {
    const auto time = time_t(seconds);
    tm local{};
    localtime_r(&time, &local);  // QDateTime and QFileInfo would read the time zone anew for each file
    return QString::asprintf("%02d/%02d/%d  %02d:%02d", local.tm_mday, local.tm_mon + 1, local.tm_year + 1900,
                             local.tm_hour, local.tm_min);
}

QString FormatLongDate(qint64 seconds) {
    return QLocale::c().toString(QDateTime::fromSecsSinceEpoch(seconds), u"d-MMM-yyyy hh:mm");
}
