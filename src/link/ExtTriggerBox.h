// The external trigger box counts pulses on a foot switch or a scanner's output. A worker asks it for its counter, and
// the window that shows live data hears of every trigger, twice a second at most. Owned by the instrument session.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "link/MCUSB.h"

struct LiveData;

class CExtTriggerBox {
 public:
    explicit CExtTriggerBox(LiveData& live, std::unique_ptr<CUsbDriver> driver = MakeUsbDriver());
    ~CExtTriggerBox();
    CExtTriggerBox(const CExtTriggerBox&) = delete;
    CExtTriggerBox& operator=(const CExtTriggerBox&) = delete;

    void LoadSettings();  // and greets the box again at the next look
    void StartPoller();
    void StopPoller();  // waits two seconds at most; a worker inside a slow transfer ends by itself

    // Stored, and sent when there is a box. Logic: 1 high-low-high, 0 low-high-low. Duration: shortest pulse in ms.
    bool SetLogic(int logic);
    bool SetMinDuration(int milliseconds);

    UsbState GetConnection() const { return m_connection; }
    int GetInputState() const { return m_inputLevel; }  // 1 high

 private:
    // Each worker has its own, so that a start can't revive one that should end.
    struct Worker {
        std::thread thread;
        std::mutex mutex;
        std::condition_variable changed;
        bool stop = false;
        bool ended = false;
    };

    void Run(Worker& worker, const std::shared_ptr<Worker>& before);
    void CheckConnection();
    int PollCounter();
    bool WriteSettings();

    LiveData& m_live;
    MCUSB m_link;
    std::atomic<int> m_logic = 1;
    std::atomic<int> m_minDuration = 200;
    std::atomic<UsbState> m_connection = UsbState::Missing;
    std::atomic<int> m_inputLevel = 0;
    bool m_running = false;
    std::shared_ptr<Worker> m_worker;  // the last one started
};
