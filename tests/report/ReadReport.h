// Reads what was built into a report, for the tests of every room that prints:
//     CPrinter printer({});
//     PrintSomething(printer);
//     EXPECT_EQ(CellLines(TablesOf(printer).at(0), 0, 1), (QStringList{"Pulser:", "Gain = 30 dB"}));
#pragma once

#include <QStringList>

#include "report/Printer.h"

// Calls `take` for every block of one kind, in reading order, also inside tables.
template <class Kind, class Blocks, class Take>
void ForEachBlock(const Blocks& blocks, const Take& take) {
    for (const auto& block : blocks) {
        std::visit(
            [&]<class Found>(const Found& found) {
                if constexpr (std::is_same_v<Found, Kind>)
                    take(found);
                else if constexpr (std::is_same_v<Found, report::Table>)
                    for (const report::Cell& cell : found.cells) ForEachBlock<Kind>(cell.blocks, take);
            },
            block);
    }
}

template <class Kind, class Blocks>
std::vector<Kind> BlocksOf(const Blocks& blocks) {
    std::vector<Kind> all;
    ForEachBlock<Kind>(blocks, [&](const Kind& block) { all.push_back(block); });
    return all;
}

// One text for each paragraph, the empty ones too.
template <class Blocks>
QStringList LinesIn(const Blocks& blocks) {
    QStringList lines;
    ForEachBlock<report::Paragraph>(blocks, [&](const report::Paragraph& line) { lines += line.PlainText(); });
    return lines;
}

inline QStringList BodyLines(const CPrinter& printer) {
    return LinesIn(printer.GetContent().body);
}
inline QStringList HeaderLines(const CPrinter& printer) {
    return LinesIn(printer.GetContent().header);
}
inline QStringList CellLines(const report::Table& table, size_t row, size_t column) {
    return LinesIn(table.At(row, column).blocks);
}
inline std::vector<report::Table> TablesOf(const CPrinter& printer) {
    return BlocksOf<report::Table>(printer.GetContent().body);
}
inline std::vector<report::Picture> PicturesOf(const CPrinter& printer) {
    return BlocksOf<report::Picture>(printer.GetContent().body);
}
inline std::vector<report::PageBreak> PageBreaksOf(const CPrinter& printer) {
    return BlocksOf<report::PageBreak>(printer.GetContent().body);
}
