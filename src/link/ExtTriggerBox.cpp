#include "link/ExtTriggerBox.h"

#include <array>
#include <chrono>

#include "base/Messages.h"
#include "base/TriggerSettings.h"
#include "link/LiveData.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto ConnectionPeriod = 330ms;
constexpr auto PollPeriod = 200ms;
constexpr auto MessagePeriod = 500ms;
constexpr auto StopLimit = 2000ms;
constexpr int TransferMs = 1000;
constexpr int PollMs = 2000;

enum BoxCommand : uint8_t { ReadInfo = 1, ReadCounters = 7, WriteInput = 8, ReadInputs = 9 };

}  // namespace

CExtTriggerBox::CExtTriggerBox(LiveData& live, std::unique_ptr<CUsbDriver> driver)
    : m_live(live), m_link(std::move(driver)) {}

CExtTriggerBox::~CExtTriggerBox() {
    StopPoller();
    if (m_worker && m_worker->thread.joinable()) m_worker->thread.join();
}

void CExtTriggerBox::LoadSettings() {
    m_logic = GetTriggerLogicSetting();
    m_minDuration = GetTriggerMinDurationSetting();
    m_connection = UsbState::Missing;  // last: the greeting that follows carries the settings
}

void CExtTriggerBox::StartPoller() {
    if (std::exchange(m_running, true)) return;
    auto worker = std::make_shared<Worker>();
    worker->thread = std::thread([this, worker = worker.get(), before = m_worker] { Run(*worker, before); });
    m_worker = std::move(worker);
}

void CExtTriggerBox::StopPoller() {
    if (!std::exchange(m_running, false)) return;
    std::unique_lock lock(m_worker->mutex);
    m_worker->stop = true;
    m_worker->changed.notify_all();
    m_worker->changed.wait_for(lock, StopLimit, [this] { return m_worker->ended; });
}

void CExtTriggerBox::Run(Worker& worker, const std::shared_ptr<Worker>& before) {
    if (before) before->thread.join();  // two workers would count the same pulses twice
    auto nextCheck = Clock::now() + ConnectionPeriod;
    auto nextPoll = Clock::now() + PollPeriod;
    auto nextMessage = Clock::now() + MessagePeriod;
    const auto isOpen = [this] { return m_connection == UsbState::Open; };
    std::unique_lock lock(worker.mutex);
    while (!worker.changed.wait_until(lock, isOpen() ? std::min(nextCheck, nextPoll) : nextCheck,
                                      [&] { return worker.stop; })) {
        lock.unlock();
        if (Clock::now() >= nextCheck) {
            nextCheck = Clock::now() + ConnectionPeriod;
            CheckConnection();
        }
        if (isOpen() && Clock::now() >= nextPoll) {
            nextPoll = Clock::now() + PollPeriod;
            const WindowHandle target = m_live.target;
            if (PollCounter() > 0 && target.IsWindow() && Clock::now() >= nextMessage) {
                target.Post(WMU_TRIGGER_EVENT);
                nextMessage = Clock::now() + MessagePeriod;
            }
        }
        lock.lock();
    }
    worker.ended = true;
    worker.changed.notify_all();
}

void CExtTriggerBox::CheckConnection() {
    const UsbState found = m_link.EnsureOpen();
    // Set before the greeting, so that settings loaded meanwhile ask for another one.
    if (m_connection.exchange(found) != UsbState::Open && found == UsbState::Open) {
        // The box expects this greeting; what it answers isn't needed.
        std::array<uint8_t, 4> info{};
        std::array<uint8_t, 6> inputs{};
        m_link.Transact(std::array<uint8_t, 1>{ReadInfo}, info, TransferMs);
        WriteSettings();
        m_link.Transact(std::array<uint8_t, 1>{ReadInputs}, inputs, TransferMs);
    }
}

int CExtTriggerBox::PollCounter() {
    std::array<uint8_t, 5> reply{};  // level of the input, then the counters of both inputs
    if (m_link.Transact(std::array<uint8_t, 1>{ReadCounters}, reply, PollMs) == MCUSB::Result::Lost)
        m_connection = UsbState::Missing;  // so that it is greeted when it is open again
    m_inputLevel = reply[0] & 1;
    return reply[1] | reply[2] << 8;
}

bool CExtTriggerBox::WriteSettings() {
    const int duration = m_minDuration;
    const std::array<uint8_t, 5> request{WriteInput, 0, uint8_t(duration), uint8_t(duration >> 8), uint8_t(m_logic)};
    return m_link.Transact(request, {}, TransferMs) == MCUSB::Result::Complete;
}

bool CExtTriggerBox::SetLogic(int logic) {
    m_logic = logic;
    return WriteSettings();
}

bool CExtTriggerBox::SetMinDuration(int milliseconds) {
    m_minDuration = milliseconds;
    return WriteSettings();
}
