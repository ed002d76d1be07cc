// Makes damaged copies of a file. The same number always gives the same copy. The main function owns one for each file.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <span>
#include <vector>

class Damager {
 public:
    explicit Damager(QByteArray whole);

    // `others`: files of any kind, from which foreign blocks are taken.
    QByteArray MakeCopy(uint64_t number, std::span<const QByteArray> others) const;

 private:
    QByteArray m_whole;
    std::vector<qsizetype> m_places;  // worth damaging: of a long run of equal bytes only the start
};
