// The parts that all of the program's files are made of: the "XVER" header with its kind tag and version, counted texts
// and extension slots. Everything little-endian, without padding.
#pragma once

#include <QString>
#include <functional>
#include <string>
#include <string_view>

#include "platform/File.h"

// What stands at the head of a file or a block.
struct FileTag {
    static constexpr int Unreadable = -1;  // newer than known, or cut off

    bool found = false;  // false: no header here; the reader stands where it stood
    std::string tag;     // empty unless the version is readable
    int version = 0;     // 0 without a header

    bool Is(std::string_view kind) const { return found && tag == kind; }
};

void WriteFileTag(FileWriter& file, std::string_view tag, uint16_t version);
FileTag ReadFileTag(FileReader& file, int highestKnown);
// A version without a tag; FileTag::Unreadable when it is newer than known or missing.
int ReadFormatVersion(FileReader& file, int highestKnown);

// Called after a version newer than known was met. Model code shows nothing itself: the program sets what tells the
// operator.
void SetNewerVersionNotice(std::function<void()> notice);

// At most 65534 units of UTF-16; a longer text is a write error.
void WriteCountedString(FileWriter& file, const QString& text);
QString ReadCountedString(FileReader& file);  // up to the first zero

// A slot leads past data that later versions put into a file. Reading one goes there when it leads anywhere.
void WriteEmptyExtensionSlot(FileWriter& file);
void ReadExtensionSlotA(FileReader& file);
void ReadExtensionSlotB(FileReader& file);
void ReadExtensionSlotC(FileReader& file);  // the form with 16 more bits, which mean nothing here

// The first path "folder\prefixNNNN.extension" that doesn't exist, counting up from `start`.
QString MakeNumberedFileName(const QString& folder, const QString& prefix, const QString& extension, int start = 1);
