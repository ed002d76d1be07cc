// Lines about a weld's bevel that the instrument report and the printed reports both list.
#pragma once

#include <QStringList>
#include <array>
#include <span>

class CParamCollection;

// The values of these ids, as "Gain=30 dB" or, spaced, "Gain = 30 dB". What the collection lacks is left out. A weld is
// asked itself, never through its set-up: some of its ids are also those of the pulser-receiver.
QStringList ValueLines(const CParamCollection& values, std::span<const int> ids, bool spaced);

inline constexpr std::array SymmetricWeldIds{1087, 1089, 1088, 1090};  // width and offset of cap, then of root
inline constexpr std::array SymmetricBevelIds{1091, 1093, 1092, 1094, 1095, 1096, 1097};  // P, N, T, C, three angles

// The bevel of an asymmetric weld in two columns of nine lines: the gap and West; an empty line and East.
std::array<QStringList, 2> AsymmetricBevelLines(const CParamCollection& weld);
