#include "screens/GapWatch.h"

#include <algorithm>
#include <limits>

namespace {

constexpr int64_t Never = std::numeric_limits<int64_t>::max();
constexpr double Second = 1e6;

constexpr int64_t Backlog = 1'000'000;  // what may be sent late after a silence, where no answer tells
constexpr int64_t QuestionPeriod = 100'000;
constexpr int64_t LostQuestion = 10'000'000;  // so old it will never be answered
constexpr int64_t LongestPause = 500'000;     // between two frames, unless each takes long
constexpr double MostDrift = 4;  // mm that the probe of a time scan may pass meanwhile: steps up to 5 are filled

}  // namespace

void GapWatch::Start(const ScanPlan& plan, const Flow& flow, int64_t now) {
    m_plan = plan;
    m_startedAt = now;
    m_countsFrom = flow.queued ? Never : now;
    m_newFrom = 0;
    m_silences = flow.silences;
    m_channelSilences = flow.channelSilences;
    m_frameCounts = m_blockCounts = m_wasOld = m_followsGap = m_blockFollowsGap = false;
}

// Lost pieces are sent again whenever the network likes, and the program itself may have stood still: frames from
// before a gap come first, with old positions, and by time nobody knows where they belong.
GapWatch::Frame GapWatch::OnFrame(int64_t receivedAt, const Flow& flow, int64_t now) {
    const bool isGap = EndsGap(flow, now);
    if (isGap) m_blockCounts = false;
    if (!m_answerTime) TrustWithoutAnswer(now);

    // A slow program reads what has come once in each turn, on the average half a turn late; answers, too.
    const int64_t turn = std::min(GetUsualPause(), m_answerTime.value_or(GetUsualPause()));
    const int64_t earliest = flow.queued ? receivedAt : m_requestedAt;
    const auto frameTime = static_cast<int64_t>(flow.frameTime.count() * Second);
    const int64_t likely = flow.queued ? receivedAt - turn / 2 : m_requestedAt + frameTime;
    const bool isOld = earliest < m_newFrom;
    m_frameCounts = earliest >= m_countsFrom && (m_plan.encoder || !isOld);
    if (earliest >= m_countsFrom) m_followsGap |= std::exchange(m_wasOld, isOld) || isOld || isGap;
    return {.counts = m_frameCounts,
            .heardAt = std::min(likely, now),
            .ask = flow.queued && (isGap || now - m_askedAt >= QuestionPeriod)};
}

// By time also when answers take long: the frames then wait as long on their way, unnoticed.
bool GapWatch::EndsGap(const Flow& flow, int64_t now) {
    const int64_t pause = now - m_lastFrameAt.value_or(now);
    const bool wasSilent = std::exchange(m_silences, flow.silences) != flow.silences && pause >= 2 * GetUsualPause();
    m_longestPause = GetLongestPause(flow);
    if (m_lastFrameAt) {
        std::rotate(m_pauses.begin(), m_pauses.begin() + 1, m_pauses.end());
        m_pauses.back() = pause;
    }
    m_lastFrameAt = now;

    const bool isLagging =
        m_answerTime && m_newFrom != Never && !m_questions.empty() && IsLate(m_questions.front(), now);
    if (pause < m_longestPause && !wasSilent && !isLagging) return false;
    m_gapAt = now;
    if (flow.queued)
        m_newFrom = Never;  // until the instrument has answered
    else
        m_newFrom = wasSilent && m_plan.encoder ? now + Backlog : now;  // else one was under way at most
    return true;
}

// An instrument that never answers must not keep a scan from being recorded.
void GapWatch::TrustWithoutAnswer(int64_t now) {
    if (now >= m_startedAt + Backlog) m_countsFrom = std::min(m_countsFrom, m_startedAt + Backlog);
    if (now >= m_gapAt + Backlog) m_newFrom = std::min(m_newFrom, m_gapAt + Backlog);
}

// By time it gets the place of the last frame. An encoder tells its own.
GapWatch::Block GapWatch::OnBlock(bool hasPlace, const Flow& flow, int64_t now) {
    m_blockCounts = hasPlace && (m_plan.encoder || (m_frameCounts && !IsLate(m_lastFrameAt.value_or(now), now)));
    m_blockFollowsGap |=
        std::exchange(m_channelSilences, flow.channelSilences) != flow.channelSilences || (hasPlace && !m_blockCounts);
    return {m_blockCounts, m_blockCounts && std::exchange(m_blockFollowsGap, false)};
}

void GapWatch::OnQuestion(int64_t now) {
    m_questions.push_back(now);
    m_askedAt = now;
}

void GapWatch::OnAnswer(int64_t now) {
    std::erase_if(m_questions, [=](int64_t askedAt) { return now - askedAt >= LostQuestion; });
    if (m_questions.empty()) return;
    const int64_t askedAt = m_questions.front();
    m_questions.pop_front();
    m_answerTime = now - askedAt;
    if (askedAt >= m_startedAt) m_countsFrom = std::min(m_countsFrom, now);
    if (askedAt >= m_gapAt) m_newFrom = std::min(m_newFrom, now);
}

// A computer that is always slow doesn't hesitate.
int64_t GapWatch::GetUsualPause() const {
    return std::ranges::min(m_pauses);
}

int64_t GapWatch::GetLongestPause(const Flow& flow) const {
    if (flow.queued && m_plan.encoder) return Never;  // the frames wait with their positions
    const double drift = m_plan.encoder ? LongestPause : m_plan.seconds * Second * MostDrift / m_plan.lengthMm;
    const double slowest = 2 * flow.frameTime.count() * Second;
    return std::max(
        {std::min(LongestPause, static_cast<int64_t>(drift)), static_cast<int64_t>(slowest), 2 * GetUsualPause()});
}
