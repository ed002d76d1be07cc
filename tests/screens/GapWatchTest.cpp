#include <gtest/gtest.h>

#include "screens/GapWatch.h"

namespace {

enum What {
    Started,
    FrameRequested,
    FrameCame,
    BlockCame,
    FramesStopped,
    BlocksStopped,
    AnswersStopped,
    Answered,  // the oldest question
    AnswersCame,
    Asked,  // and that is lost
    Cleared
};
enum Lines { None, Own, All };  // that the frame or block is stored on: not at all, only where it was heard, all passed

struct Moment {
    int at;  // ms
    What what;
    Lines lines = None;
    int waited = 0;  // ms in the program's queue
};

struct Case {
    const char* name;
    ScanPlan plan;
    bool queued;
    std::vector<Moment> events;
};

constexpr ScanPlan ByTime{false, 150, 5, 0}, ByEncoder{true, 150, 0, 0};  // 4 mm are 133 ms

std::vector<Moment> Repeat(int from, int to, int period, Lines lines) {
    std::vector<Moment> events;
    for (int at = from; at <= to; at += period) events.push_back({at, FrameCame, lines});
    return events;
}

std::vector<Moment> operator+(std::vector<Moment> events, const std::vector<Moment>& more) {
    events.insert(events.end(), more.begin(), more.end());
    return events;
}

// Each frame is followed by the request for the next one. Questions are answered after 1 ms.
void Play(const Case& c) {
    constexpr int64_t Begin = 77'000'000;
    GapWatch watch;
    GapWatch::Flow flow{c.queued, std::chrono::milliseconds(20)};
    bool isStarted = false, isAnswering = true;
    int waiting = 0;
    for (const Moment& event : c.events) {
        const int64_t now = Begin + 1000 * event.at;
        Lines lines = None;
        const auto ask = [&] {
            watch.OnQuestion(now);
            isAnswering ? watch.OnAnswer(now + 1000) : void(++waiting);
        };
        switch (event.what) {
            case Started:
                watch.Start(c.plan, flow, now);
                ask();
                isStarted = true;
                break;
            case FrameRequested:
                watch.OnFrameRequest(now);
                break;
            case FrameCame: {
                const GapWatch::Frame frame = watch.OnFrame(now - 1000 * event.waited, flow, now);
                if (isStarted && frame.ask) ask();
                if (frame.counts) lines = watch.TakeGap() ? Own : All;
                watch.OnFrameRequest(now);
                break;
            }
            case BlockCame: {
                const GapWatch::Block block = watch.OnBlock(true, flow, now);
                if (block.counts) lines = block.followsGap ? Own : All;
                break;
            }
            case FramesStopped:
                ++flow.silences;
                break;
            case BlocksStopped:
                ++flow.channelSilences;
                break;
            case AnswersStopped:
                isAnswering = false;
                break;
            case Answered:
                watch.OnAnswer(now);
                --waiting;
                break;
            case AnswersCame:
                for (; waiting > 0; --waiting) watch.OnAnswer(now);
                isAnswering = true;
                break;
            case Asked:
                watch.OnQuestion(now);
                break;
            case Cleared:
                watch.Clear();
                break;
        }
        if (!isStarted) continue;
        EXPECT_EQ(lines, event.lines) << c.name << ", after " << event.at << " ms";
    }
}

const std::vector<Moment> Idle = Repeat(-300, -50, 50, None);

const Case Cases[] = {
    // --- By time
    {"a slow computer", ByTime, false,
     Repeat(-980, -140, 140, None) + std::vector<Moment>{{-10, Started}, {0, FrameCame}} + Repeat(140, 4900, 140, All)},
    {"a very slow one", ByTime, false,
     Repeat(-4900, -700, 700, None) + std::vector<Moment>{{-10, Started},
                                                          {0, FrameCame},
                                                          {700, FrameCame, All},
                                                          {1300, FramesStopped},
                                                          {1400, FrameCame, All},
                                                          {2000, FramesStopped},
                                                          {2100, FrameCame, All}}},
    {"a slow one, queued", ByTime, true,
     Repeat(-980, -140, 140, None) + std::vector<Moment>{{-10, Started}} + Repeat(0, 4900, 140, All)},
    {"a hesitation", ByTime, false,
     Idle + std::vector<Moment>{{-40, FrameCame},
                                {-40, Started},
                                {0, FrameCame, All},
                                {50, FrameCame, All},
                                {250, FrameCame},
                                {300, FrameCame, Own},
                                {350, FrameCame, All}}},
    {"a hesitation before the request", ByTime, false,
     Idle + std::vector<Moment>{{-40, FrameCame},
                                {-40, Started},
                                {0, FrameCame, All},
                                {220, FrameRequested},
                                {220, FrameCame, Own},
                                {270, FrameCame, All}}},
    {"a silence by time", ByTime, false,
     Idle + std::vector<Moment>{{-40, FrameCame},
                                {-40, Started},
                                {0, FrameCame, All},
                                {900, FramesStopped},
                                {1000, FrameCame},
                                {1050, FrameCame, Own},
                                {1100, FrameCame, All}}},
    {"a hesitation, queued", ByTime, true,
     Idle + std::vector<Moment>{{0, Started},
                                {10, FrameCame, All},
                                {60, FrameCame, All},
                                {250, AnswersStopped},
                                {260, FrameCame},
                                {300, FrameCame},
                                {310, Answered},
                                {320, FrameCame, None, 15},
                                {330, FrameCame, Own, 15},
                                {350, FrameCame, All}}},
    {"a hesitation before the start", ByTime, true,
     Idle + std::vector<Moment>{{940, AnswersStopped},
                                {950, FrameCame},
                                {960, Started},
                                {970, FrameCame},
                                {980, Answered},
                                {990, FrameCame, All}}},
    {"no answer any more", ByTime, true,
     std::vector<Moment>{{-400, Asked}, {-390, Answered}} + Idle +
         std::vector<Moment>{{0, AnswersStopped}, {0, Started}} + Repeat(50, 5000, 50, None)},
    {"never an answer", ByTime, true,
     Idle + std::vector<Moment>{{0, AnswersStopped}, {0, Started}} + Repeat(50, 950, 50, None) +
         Repeat(1000, 5000, 50, All) + Repeat(5300, 6250, 50, None) +
         std::vector<Moment>{{6300, FrameCame, Own}, {6350, FrameCame, All}}},
    {"frames that wait in the sockets", ByTime, true,
     Idle +
         std::vector<Moment>{{0, Started},
                             {10, FrameCame, All},
                             {60, FrameCame, All},
                             {61, AnswersStopped},
                             {110, FrameCame, All},
                             {160, FrameCame, All},
                             {210, FrameCame, All},
                             {260, FrameCame}} +
         Repeat(310, 1960, 50, None) + std::vector<Moment>{{2000, Answered}, {2000, Answered}, {2000, Answered}} +
         Repeat(2010, 2260, 50, None) +
         std::vector<Moment>{
             {2270, AnswersCame}, {2310, FrameCame, None, 45}, {2360, FrameCame, Own}, {2410, FrameCame, All}}},
    {"an answer to an older question", ByTime, true,
     Idle + std::vector<Moment>{{0, Started},
                                {10, FrameCame, All},
                                {15, AnswersStopped},
                                {250, Asked},
                                {300, FrameCame},
                                {310, Answered},
                                {320, FrameCame},
                                {330, Answered},
                                {340, FrameCame, Own},
                                {350, FrameCame, All}}},
    {"a question that was never answered", ByTime, true,
     std::vector<Moment>{{-11000, Asked}} + Idle +
         std::vector<Moment>{
             {0, Started}, {10, FrameCame, All}, {300, FrameCame}, {310, FrameCame, Own}, {350, FrameCame, All}}},
    {"the review is no pause", ByTime, true,
     Idle + std::vector<Moment>{{0, Cleared}, {90000, FrameCame}, {90010, Started}, {90050, FrameCame, All}}},

    // --- By encoder
    {"the encoder's old zero", ByEncoder, true,
     Idle + std::vector<Moment>{{0, AnswersStopped},
                                {0, Started},
                                {10, FrameCame},
                                {20, Answered},
                                {25, FrameCame, None, 10},
                                {30, FrameCame, All, 5}}},
    {"the frame that was under way at the reset", ByEncoder, false,
     Idle + std::vector<Moment>{{10, Started}, {20, FrameCame}, {70, FrameCame, All}}},
    {"frames that wait with their places", ByEncoder, true,
     Idle + std::vector<Moment>{{0, Started}, {10, FrameCame, All}, {3000, FrameCame, All}, {3001, FrameCame, All}}},
    {"a standstill", ByEncoder, false,
     Idle + std::vector<Moment>{{-40, FrameCame},
                                {-40, Started},
                                {0, FrameCame, All},
                                {2000, FrameCame, Own},
                                {2050, FrameCame, Own},
                                {2100, FrameCame, All}}},
    {"a silence, queued", ByEncoder, true,
     Idle + std::vector<Moment>{{0, Started},
                                {10, FrameCame, All},
                                {900, FramesStopped},
                                {950, AnswersStopped},
                                {1000, FrameCame, Own},
                                {1001, FrameCame, Own},
                                {1010, Answered},
                                {1020, FrameCame, Own},
                                {1070, FrameCame, All}}},
    {"a silence", ByEncoder, false,
     Idle +
         std::vector<Moment>{
             {-40, FrameCame}, {-40, Started}, {0, FrameCame, All}, {900, FramesStopped}, {1000, FrameCame, Own}} +
         Repeat(1050, 2000, 50, Own) + std::vector<Moment>{{2050, FrameCame, Own}, {2100, FrameCame, All}}},

    // --- Conventional channels
    {"blocks by time", ByTime, true,
     Idle + std::vector<Moment>{{0, Started},

                                {10, FrameCame, All},
                                {15, BlockCame, All},
                                {200, AnswersStopped},
                                {300, BlockCame},
                                {301, FrameCame},
                                {302, BlockCame},
                                {310, Answered},
                                {311, BlockCame},
                                {320, FrameCame, Own},
                                {325, BlockCame, Own},
                                {330, BlockCame, All}}},
    {"blocks with their places", ByEncoder, true,
     Idle + std::vector<Moment>{{0, Started},
                                {10, FrameCame, All},
                                {15, BlockCame, All},
                                {3000, BlockCame, All},
                                {3001, FrameCame, All},
                                {3500, BlocksStopped},
                                {3600, BlockCame, Own},
                                {3650, BlockCame, All}}},
};

}  // namespace

TEST(GapWatch, KnowsWhichLinesEachFrameAndBlockHasHeard) {
    for (const Case& c : Cases) Play(c);
}

TEST(GapWatch, AFrameWasHeardBeforeItWaitedForTheProgram) {
    GapWatch watch;
    const GapWatch::Flow direct{false, std::chrono::milliseconds(20)}, queued{true};
    watch.Start(ByTime, direct, 0);
    watch.OnFrameRequest(1'000'000);
    EXPECT_EQ(watch.OnFrame(0, direct, 1'005'000).heardAt, 1'005'000);
    EXPECT_EQ(watch.OnFrame(0, direct, 1'400'000).heardAt, 1'020'000);
    EXPECT_EQ(watch.OnFrame(1'100'000, queued, 1'400'000).heardAt, 1'100'000);
    for (int turn = 1; turn <= 5; ++turn) watch.OnFrame(0, queued, 1'400'000 + 200'000 * turn);
    EXPECT_EQ(watch.OnFrame(2'500'000, queued, 2'600'000).heardAt, 2'400'000) << "half a turn earlier";
    watch.OnQuestion(2'600'000);
    watch.OnAnswer(2'602'000);
    EXPECT_EQ(watch.OnFrame(2'800'000, queued, 2'800'000).heardAt, 2'799'000)
        << "the instrument is slow, not the program";
}

TEST(GapWatch, TheLastBlockStandsForTheScansEndOnlyWithoutAGapBehindIt) {
    GapWatch::Flow flow{true};
    GapWatch watch;
    watch.Start(ByTime, flow, 0);
    watch.OnQuestion(0);
    watch.OnAnswer(1);
    const auto take = [&](int64_t ms) {
        watch.OnFrame(1000 * ms, flow, 1000 * ms);
        watch.OnBlock(true, flow, 1000 * ms);
        return watch.IsBlockRecent(flow);
    };
    EXPECT_FALSE(watch.IsBlockRecent(flow));
    EXPECT_TRUE(take(10));
    watch.OnFrame(20'000, flow, 500'000);
    EXPECT_FALSE(watch.IsBlockRecent(flow));
    watch.OnQuestion(500'000);
    watch.OnAnswer(501'000);
    EXPECT_TRUE(take(510));
    ++flow.channelSilences;
    EXPECT_FALSE(watch.IsBlockRecent(flow));
}
