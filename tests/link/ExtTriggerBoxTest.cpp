#include <gtest/gtest.h>

#include <QTest>

#include "base/Messages.h"
#include "link/ExtTriggerBox.h"
#include "link/LiveData.h"
#include "tests/link/TestTarget.h"

namespace {

// The box as its firmware would answer; plugged in and out by the test.
struct FakeBox {
    std::mutex mutex;
    bool present = true;
    bool stuck = false;  // until it is opened anew
    uint16_t counter = 0;
    std::vector<std::vector<uint8_t>> requests;

    std::vector<uint8_t> Answer(uint8_t command) const {
        switch (command) {
            case 1:
                return {1, 0, 1, 0};
            case 7:
                return {1, uint8_t(counter), uint8_t(counter >> 8), 0, 0};
            case 9:
                return {200, 0, 1, 200, 0, 1};
            default:
                return {};
        }
    }
    int Count(uint8_t command) {
        std::lock_guard lock(mutex);
        return int(std::count_if(requests.begin(), requests.end(), [=](const auto& r) { return r[0] == command; }));
    }
    void GetStuck() {
        std::lock_guard lock(mutex);
        stuck = true;
    }
    void Set(bool plugged, uint16_t pulses) {
        std::lock_guard lock(mutex);
        present = plugged;
        counter = pulses;
    }
};

class FakePipe : public CUsbPipe {
 public:
    explicit FakePipe(FakeBox& box) : m_box(box) {}
    bool Write(std::span<const uint8_t> bytes, int) override {
        std::lock_guard lock(m_box.mutex);
        if (IsGone()) return false;
        m_box.requests.emplace_back(bytes.begin(), bytes.end());
        return true;
    }
    std::optional<int> Read(std::span<uint8_t> buffer, int) override {
        std::lock_guard lock(m_box.mutex);
        if (IsGone()) return std::nullopt;
        const auto answer = m_box.Answer(m_box.requests.back()[0]);
        std::copy(answer.begin(), answer.end(), buffer.begin());
        return int(answer.size());
    }
    bool IsGone() const override { return !m_box.present || m_box.stuck; }

 private:
    FakeBox& m_box;
};

class FakeDriver : public CUsbDriver {
 public:
    explicit FakeDriver(FakeBox& box) : m_box(box) {}
    UsbState Open(std::unique_ptr<CUsbPipe>& pipe) override {
        std::lock_guard lock(m_box.mutex);
        m_box.stuck = false;
        if (m_box.present) pipe = std::make_unique<FakePipe>(m_box);
        return m_box.present ? UsbState::Open : UsbState::Missing;
    }

 private:
    FakeBox& m_box;
};

}  // namespace

TEST(ExtTriggerBox, FindsTheBoxReportsPulsesAndSurvivesItsRemoval) {
    FakeBox fake;
    fake.Set(false, 0);
    LiveData live;
    const auto target = MakeWindow<TestTarget>();
    live.target = target->Handle();
    CExtTriggerBox box(live, std::make_unique<FakeDriver>(fake));
    EXPECT_FALSE(box.SetLogic(0));  // stored for later
    EXPECT_FALSE(box.SetMinDuration(1000));

    box.StartPoller();
    box.StartPoller();  // still one worker
    fake.Set(true, 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return fake.Count(7) > 0; }));
    EXPECT_EQ(box.GetConnection(), UsbState::Open);
    EXPECT_EQ(box.GetInputState(), 1);
    {
        std::lock_guard lock(fake.mutex);
        ASSERT_GE(fake.requests.size(), 3U);
        EXPECT_EQ(fake.requests[0], std::vector<uint8_t>{1});
        EXPECT_EQ(fake.requests[1], (std::vector<uint8_t>{8, 0, 0xE8, 0x03, 0}));
        EXPECT_EQ(fake.requests[2], std::vector<uint8_t>{9});
    }
    EXPECT_EQ(target->Count(WMU_TRIGGER_EVENT), 0);

    fake.Set(true, 3);
    ASSERT_TRUE(QTest::qWaitFor([&] { return target->Count(WMU_TRIGGER_EVENT) > 0; }));
    const int polls = fake.Count(7);
    ASSERT_TRUE(QTest::qWaitFor([&] { return fake.Count(7) >= polls + 4; }));
    EXPECT_LT(target->Count(WMU_TRIGGER_EVENT), 4);  // not one for each poll

    fake.Set(false, 3);
    ASSERT_TRUE(QTest::qWaitFor([&] { return box.GetConnection() == UsbState::Missing; }));
    fake.Set(true, 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return fake.Count(1) == 2; }));  // greeted again
    fake.GetStuck();
    ASSERT_TRUE(QTest::qWaitFor([&] { return fake.Count(1) == 3; }));

    box.StopPoller();
    const int after = fake.Count(7);
    box.StopPoller();
    box.StartPoller();
    EXPECT_TRUE(QTest::qWaitFor([&] { return fake.Count(7) > after; }));
}
