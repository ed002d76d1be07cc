#include "link/Tofd.h"

#include <cmath>

#include "base/FileTag.h"
#include "base/Numbers.h"
#include "platform/File.h"

namespace {

constexpr size_t SetTextCount = CTofd::RejectText;
constexpr int FirstSetWithTimeBase = 3;

}  // namespace

void CTofd::Write(FileWriter& file) const {
    file.Write<uint16_t>(uint16_t(GetSampleCount()));
    file.Write<float>(base);
    WriteTimeBaseAndTexts(file, TextCount);
}

bool CTofd::Read(FileReader& file) {
    ReadSampleCount(file);
    base = file.Read<float>();
    ReadTimeBase(file);
    ReadTexts(file, TextCount);
    TakeTimeBaseFromTexts();
    return CheckNumbers(file);
}

void CTofd::WriteToSet(FileWriter& file) const {
    file.Write<uint16_t>(uint16_t(GetSampleCount()));
    // Also without a beam: nothing would tell a reader that it is missing.
    file.Write<BEAM_RECORD>(GetBeamRecord() ? *GetBeamRecord() : BEAM_RECORD());
    file.Write<float>(base);
    file.Write<int32_t>(flag);
    file.Write<int32_t>(filter);
    WriteTimeBaseAndTexts(file, SetTextCount);
}

bool CTofd::ReadFromSet(FileReader& file, int setVersion) {
    ReadSampleCount(file);
    SetBeamRecord(file.Read<BEAM_RECORD>());
    base = file.Read<float>();
    flag = file.Read<int32_t>();
    filter = file.Read<int32_t>();
    if (setVersion >= FirstSetWithTimeBase) {
        ReadTimeBase(file);
        ReadTexts(file, SetTextCount);
    } else {
        ReadTexts(file, SetTextCount);
        TakeTimeBaseFromTexts();
    }
    return CheckNumbers(file);
}

void CTofd::WriteTimeBaseAndTexts(FileWriter& file, size_t textCount) const {
    for (const float value : {displayDelay, range, probeDelay, velocity}) file.Write<float>(value);
    for (const QString& text : std::span(texts).first(textCount)) WriteCountedString(file, text);
}

// Cut to the limit, the count would let all A-scans behind it be read from the wrong place.
void CTofd::ReadSampleCount(FileReader& file) {
    const int count = file.Read<uint16_t>();
    if (count > MostSamples) file.Fail();
    SetSampleCount(count);
}

void CTofd::ReadTimeBase(FileReader& file) {
    for (float* value : {&displayDelay, &range, &probeDelay, &velocity}) *value = file.Read<float>();
}

void CTofd::ReadTexts(FileReader& file, size_t count) {
    texts = {};
    for (QString& text : std::span(texts).first(count)) text = ReadCountedString(file);
    gain = ParseValueAfterEquals(texts[GainText]);
}

void CTofd::TakeTimeBaseFromTexts() {
    displayDelay = ParseValueAfterEquals(texts[DisplayDelayText]);
    range = ParseValueAfterEquals(texts[RangeText]);
    probeDelay = ParseValueAfterEquals(texts[ProbeDelayText]);
    velocity = ParseValueAfterEquals(texts[USVelocityText]);
}

bool CTofd::CheckNumbers(FileReader& file) const {
    for (const float value : {base, displayDelay, range, probeDelay, velocity, gain})
        if (!IsSoundNumber(value)) file.Fail();
    return file.Ok();
}
