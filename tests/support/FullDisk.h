// While one lives, no file of this process grows beyond `room` bytes: writing fails as on a disk that is full.
#pragma once

#include <sys/resource.h>

#include <QLoggingCategory>
#include <csignal>

class FullDisk {
 public:
    explicit FullDisk(rlim_t room) : m_handler(std::signal(SIGXFSZ, SIG_IGN)) {
        QLoggingCategory::setFilterRules(QStringLiteral("kvorl.files=false"));
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit{room, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_before);
        std::signal(SIGXFSZ, m_handler);
        QLoggingCategory::setFilterRules({});
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

 private:
    void (*m_handler)(int);
    rlimit m_before{};
};
