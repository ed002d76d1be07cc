// Knows for each frame of a C-scan's recording, and for each block of its conventional channels, whether it is new, and
// whether the probe has passed lines unheard before it. An instrument that sends by itself is asked again and again:
// what comes behind an answer was heard after the question.
// It has no window and no clock of its own; the live C-scan screen owns it and tells it what happens. All times are
// microseconds of one clock, that of INCOMING_DATA::receivedAt.
#pragma once

#include <array>
#include <chrono>
#include <deque>
#include <optional>
#include <utility>

#include "screens/ScanRecorder.h"

class GapWatch {
 public:
    // How the data come at the moment.
    struct Flow {
        bool queued = false;                        // by themselves; else each frame is asked for
        std::chrono::duration<double> frameTime{};  // that the instrument takes for each
        int silences = 0, channelSilences = 0;      // until now; see InstrumentSession::CountGaps
    };
    struct Frame {
        bool counts = true;   // else it is from before the start, or nobody knows where it was heard
        int64_t heardAt = 0;  // as far as anybody knows
        bool ask = false;     // the instrument, for anything
    };
    struct Block {
        bool counts = false;
        bool followsGap = false;  // only its own line was heard
    };

    // The encoder's reset was sent just before, and the instrument is asked at once.
    void Start(const ScanPlan& plan, const Flow& flow, int64_t now);
    void Clear() { m_lastFrameAt.reset(); }  // no frames came in the review

    void OnFrameRequest(int64_t now) { m_requestedAt = now; }
    Frame OnFrame(int64_t receivedAt, const Flow& flow, int64_t now);
    // For a frame that is stored: only its own line was heard. Each gap is told once.
    bool TakeGap() { return std::exchange(m_followsGap, false); }

    // `hasPlace`: the recorder has one for it.
    Block OnBlock(bool hasPlace, const Flow& flow, int64_t now);
    // At the end of a scan: the last block was heard near enough to stand for the one that would come too late.
    bool IsBlockRecent(const Flow& flow) const { return m_blockCounts && flow.channelSilences == m_channelSilences; }

    void OnQuestion(int64_t now);
    void OnAnswer(int64_t now);

 private:
    bool EndsGap(const Flow& flow, int64_t now);
    void TrustWithoutAnswer(int64_t now);
    int64_t GetLongestPause(const Flow& flow) const;
    int64_t GetUsualPause() const;
    bool IsLate(int64_t since, int64_t now) const { return now - since >= m_longestPause; }

    ScanPlan m_plan;
    std::deque<int64_t> m_questions;      // when those were asked that wait; the answers come in their order
    int64_t m_askedAt = 0;                // the last one
    std::optional<int64_t> m_answerTime;  // that the last one took, in the instrument and in the program

    // What was heard earlier than these doesn't belong to the scan, or may have been held up by the last gap.
    int64_t m_startedAt = 0, m_countsFrom = 0;
    int64_t m_gapAt = 0, m_newFrom = 0;

    std::array<int64_t, 5> m_pauses{};  // between the last frames
    int64_t m_longestPause = 0;         // that may lie behind the last frame, or between question and answer
    std::optional<int64_t> m_lastFrameAt;
    int64_t m_requestedAt = 0;
    int m_silences = 0, m_channelSilences = 0;
    bool m_frameCounts = false, m_blockCounts = false;  // the last ones
    bool m_wasOld = false;                              // the last frame
    bool m_followsGap = false, m_blockFollowsGap = false;
};
