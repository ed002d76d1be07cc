// One received A-scan record: the samples of all beams, and what the position encoder said at that moment. Live screens
// get its address with the data messages.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

struct INCOMING_DATA {
    std::vector<int16_t> samples;
    int32_t encoderAvailable = 0;  // 0: the two values below say nothing
    float encoderPosition = 0;     // mm
    int32_t encoderCount = 0;      // ticks
    int64_t receivedAt = 0;        // microseconds; in queued mode only
    uint32_t run = 0;              // see AcquisitionHub::IsCompleteFrame
};

using IncomingRecord = std::shared_ptr<INCOMING_DATA>;
