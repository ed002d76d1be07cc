#include "platform/FailureFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <chrono>
#include <cstdio>
#include <tuple>

namespace {

constexpr qint64 FullSize = 1'000'000;  // the rest of the megabyte is left for the stack of a crash

void PutDigits(char* lastDigit, unsigned number) {
    for (; number > 0; number /= 10) *lastDigit-- = char('0' + number % 10);
}

}  // namespace

FailureFile::TimeText FailureFile::GetTime() {
    using namespace std::chrono;
    const auto now = floor<seconds>(system_clock::now());
    const auto day = floor<days>(now);
    const year_month_day date(day);
    const hh_mm_ss time(now - day);
    TimeText text = {"0000-00-00 00:00:00 UTC "};
    PutDigits(&text[3], unsigned(int(date.year())));
    PutDigits(&text[6], unsigned(date.month()));
    PutDigits(&text[9], unsigned(date.day()));
    PutDigits(&text[12], unsigned(time.hours().count()));
    PutDigits(&text[15], unsigned(time.minutes().count()));
    PutDigits(&text[18], unsigned(time.seconds().count()));
    return text;
}

FailureFile::FailureFile(const QString& nativeFolder)
    : m_folder(QFile::encodeName(nativeFolder)),
      m_path(m_folder + "/failures.log"),
      m_olderPath(m_folder + "/failures-older.log") {}

FailureFile::~FailureFile() {
    if (m_file >= 0) close(m_file);
}

void FailureFile::Append(const QByteArray& text) {
    const std::lock_guard guard(m_mutex);
    // The folder's lock holds off other programs, whichever of the two files they have open.
    const int folder = open(m_folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    flock(folder, LOCK_EX);
    Write(GetTime().data() + text + '\n');
    close(folder);
}

// Not so when another program has begun a new file, or somebody has removed this one.
bool FailureFile::IsInPlace() const {
    struct stat opened, found;
    return m_file >= 0 && fstat(m_file, &opened) == 0 && stat(m_path.constData(), &found) == 0 &&
           opened.st_ino == found.st_ino && opened.st_dev == found.st_dev;
}

bool FailureFile::Open() {
    const int opened = open(m_path.constData(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
    if (opened < 0) return false;
    if (m_file < 0) {
        m_file = opened;
    } else {
        dup3(opened, m_file, O_CLOEXEC);
        close(opened);
    }
    return true;
}

void FailureFile::Write(const QByteArray& line) {
    if (!IsInPlace() && !Open()) return;
    if (lseek(m_file, 0, SEEK_END) + line.size() > FullSize) {
        if (std::rename(m_path.constData(), m_olderPath.constData()) != 0 || !Open()) return;
    }
    const off_t size = lseek(m_file, 0, SEEK_END);
    if (write(m_file, line.constData(), size_t(line.size())) != line.size()) std::ignore = ftruncate(m_file, size);
}
