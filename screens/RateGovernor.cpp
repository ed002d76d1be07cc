#include "screens/RateGovernor.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

namespace {
constexpr float Target = 0.25F, Low = 0.2F, High = 0.3F;  // dropped records for each one shown
constexpr std::chrono::milliseconds MostLateness(500);    // of this thread; above it the program stood still
constexpr std::chrono::milliseconds MostSilence(1000);    // between two records; above it the link stood still
}  // namespace

std::optional<float> GovernRate(float rate, const RatePeriod& period, float least) {
    const auto shown = static_cast<float>(period.shown), dropped = static_cast<float>(period.dropped);
    if (rate < least) return least;
    if (period.shown == 0) return dropped > 0 && rate > least ? least : std::optional<float>();

    const float ratio = dropped / shown, drawn = shown / static_cast<float>(period.seconds);
    const bool falls = ratio >= High && rate > least, rises = ratio <= Low && rate < MostDataRate;
    if (!falls && !rises) return std::nullopt;
    float next = rate + rate * (Target - ratio);
    if (dropped == 0) next = 2 * rate;              // the screen may take far more by now
    if (next < drawn) next = drawn * (1 + Target);  // so long a step down would end far below
    return std::clamp(next, least, MostDataRate);
}

void CRateGovernor::Start(std::chrono::milliseconds period, std::function<void(float)> onRate) {
    Stop();
    m_shown = m_dropped = 0;
    m_disregarded = 0;
    m_lastRecord = Clock::now();
    m_thread = std::jthread(
        [this, period, onRate = std::move(onRate)](const std::stop_token& stop) { Run(stop, period, onRate); });
}

void CRateGovernor::NoteRecord() {
    const Clock::time_point now = Clock::now();
    if (now - m_lastRecord.exchange(now) > MostSilence) DisregardPeriod();
}

void CRateGovernor::Run(const std::stop_token& stop, std::chrono::milliseconds period,
                        const std::function<void(float)>& onRate) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any sleep;
    float rate = MostDataRate;
    Clock::time_point start = Clock::now();
    while (!sleep.wait_for(lock, stop, period, [&] { return stop.stop_requested(); })) {
        const Clock::time_point now = Clock::now();
        const std::chrono::duration<double> elapsed = now - std::exchange(start, now);
        const RatePeriod counted{m_shown.exchange(0), m_dropped.exchange(0), elapsed.count()};
        if (now - m_lastRecord.load() > MostSilence) DisregardPeriod();
        const bool isDisregarded = m_disregarded > 0 && m_disregarded-- > 0;
        if (isDisregarded || elapsed > period + MostLateness) continue;
        if (const auto next = GovernRate(rate, counted, m_least)) {
            rate = *next;
            onRate(*next);
        }
    }
}
