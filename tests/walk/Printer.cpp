// walk_printer FOLDER PRINTER...: printers for the roads; the first one is the default. FOLDER/server is a link to
// their socket, for CUPS_SERVER; the jobs become FOLDER/1.pdf, 2.pdf, ... It runs until it is killed.
#include <QDir>
#include <QSaveFile>
#include <QThread>

#include "tests/support/FakeCups.h"

int main(int count, char** arguments) {
    if (count < 3) return 2;
    const QDir folder(QString::fromLocal8Bit(arguments[1]));
    QStringList printers;
    for (int n = 2; n < count; ++n) printers += QString::fromLocal8Bit(arguments[n]);
    const FakeCups cups(printers, printers.front());
    if (!QFile::link(QString::fromLocal8Bit(cupsServer()), folder.filePath("server"))) return 1;
    for (size_t written = 0;; QThread::msleep(20)) {
        const std::vector<FakeCups::Job> jobs = cups.Jobs();
        if (written == jobs.size() || jobs[written].document.isEmpty()) continue;
        QSaveFile file(folder.filePath(QString::number(written + 1) + ".pdf"));
        if (!file.open(QIODevice::WriteOnly) || file.write(jobs[written++].document) < 0 || !file.commit()) return 1;
    }
}
