// One whole file, together with the reader that gets its damaged copies and with what that reader fills. The main
// function owns them. What is filled lives on from input to input, as in a dialog that opens one file after the other.
#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <vector>

#include "base/AppState.h"

class Specimen {
 public:
    virtual ~Specimen() = default;

    virtual bool Read(const QByteArray& input) = 0;  // false: refused
    virtual void Use() {}                            // what the program does with a file that it has accepted
    virtual void UseAtLength() {}                    // what takes longer than reading: after one in seven
    virtual QByteArray Describe() { return {}; }     // all that a refusal must leave as it was

    QByteArray whole;
    const MeasureUnit unit = AppState::Get().measureUnit;
};

using Specimens = std::vector<std::unique_ptr<Specimen>>;

// Each adds those of one reader, in the program's present unit.
void AddSetups(Specimens& to);
void AddBScans(Specimens& to);
void AddSets(Specimens& to);
void AddSetData(Specimens& to);
void AddResults(Specimens& to);
void AddMaps(Specimens& to);
void AddDefectTables(Specimens& to);
void AddTofdStrips(Specimens& to);
void AddChannels(Specimens& to);
void AddPalettes(Specimens& to);
void AddLanguages(Specimens& to);
void AddBrandRecords(Specimens& to);
void AddEncoderLists(Specimens& to);
void AddSettings(Specimens& to);

// For readers and writers that want a path. Drive C: lies in memory.
inline const QString OutputPath = QStringLiteral("C:\\output");
QString StoreInput(const QByteArray& bytes);
QByteArray TakeOutput(bool written);  // ends the program if it wasn't
