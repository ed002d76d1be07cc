// walk_printer FOLDER: a printer for the roads. FOLDER/server is a link to its socket, for CUPS_SERVER; the jobs
// become FOLDER/1.pdf, 2.pdf, ... It runs until it is killed.
#include <QDir>
#include <QSaveFile>
#include <QThread>

#include "tests/report/FakeCups.h"

int main(int count, char** arguments) {
    if (count != 2) return 2;
    const QDir folder(QString::fromLocal8Bit(arguments[1]));
    const FakeCups cups({"Office"}, "Office");
    if (!QFile::link(QString::fromLocal8Bit(cupsServer()), folder.filePath("server"))) return 1;
    for (size_t written = 0;; QThread::msleep(20)) {
        const std::vector<FakeCups::Job> jobs = cups.Jobs();
        if (written == jobs.size() || jobs[written].document.isEmpty()) continue;
        QSaveFile file(folder.filePath(QString::number(written + 1) + ".pdf"));
        if (!file.open(QIODevice::WriteOnly) || file.write(jobs[written++].document) < 0 || !file.commit()) return 1;
    }
}
