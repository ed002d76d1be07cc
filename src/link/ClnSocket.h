// One TCP connection to the instrument: sends command frames in the order of the calls, cuts incoming frames out of the
// stream and hands over each one complete, by an event of its own, so that a handler may run a dialog. Owned by the
// instrument session; GUI thread.
#pragma once

#include <QHostAddress>
#include <QPointer>
#include <QTcpSocket>
#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

enum class LinkStatus {
    Connected = 1,
    ConnectFailed = 2,
    Closed = 3,   // by the other side
    Damaged = 4,  // the stream can't be cut into frames
    Broken = 5    // the system has given the connection up
};

class CClnSocket : public QObject {
 public:
    // The largest frame of a real instrument has about 210,000 bytes; a longer announcement is damage.
    static constexpr uint32_t MaxFramePayload = 4 * 1024 * 1024;

    using StatusCallback = std::function<void(LinkStatus)>;
    using DataCallback = std::function<void(uint32_t code, std::span<const uint8_t> payload)>;

    CClnSocket();
    ~CClnSocket() override;

    // Once for each object. The outcome arrives later as a status; after any but Connected nothing more
    // comes, and commands are ignored. Both callbacks may delete the socket. Without an own address `from` the routes
    // decide through which network card it goes.
    void ConnectTo(const QString& host, uint16_t port, StatusCallback onStatus, DataCallback onData,
                   const QHostAddress& from = {});

    // Never waits. Dropped while sending is blocked; the request for a frame is dropped in queued mode.
    void SendCommand(uint32_t code, std::span<const uint8_t> payload = {});
    bool SetSendBlocked(bool blocked) { return std::exchange(m_sendBlocked, blocked); }
    bool IsSendBlocked() const { return m_sendBlocked; }

    // Reads for the given time without running other events, and drops the frames that `isUnwanted` picks, also those
    // that were waiting already. The others stay.
    void DiscardFrames(const std::function<bool(uint32_t code)>& isUnwanted, std::chrono::milliseconds time);

    // What has come by now is delivered before any event that is posted later.
    void ReadArrived();

    // Lets the commands leave (half a second at most), then closes. No callback comes after it.
    void Disconnect();

 private:
    struct Frame {
        uint32_t code = 0;
        std::vector<uint8_t> payload;
    };
    struct Event {
        std::optional<LinkStatus> status;
        Frame frame;
    };

    void Read();
    bool WaitForData(int milliseconds);
    bool ReadHead();
    void FinishFrame();
    void Post(Event event);
    void Deliver();
    void OnError(QAbstractSocket::SocketError error);
    void Fail(LinkStatus status);
    void DropCutFrame();

    QTcpSocket m_socket;
    StatusCallback m_onStatus;
    DataCallback m_onData;

    Frame m_incoming;
    size_t m_received = 0;  // payload bytes of m_incoming
    bool m_hasHead = false;
    std::deque<Event> m_events;
    size_t m_waitingBytes = 0;
    std::vector<uint8_t> m_spare;  // the last payload's memory, for the next frame

    bool m_connected = false;
    bool m_ended = true;
    bool m_sendBlocked = false;
    bool m_waiting = false;
};

// Owns a socket whose own callback may be on the stack: the object goes when the event loop runs again.
class ClnSocketOwner {
 public:
    CClnSocket* operator->() const { return m_socket.get(); }
    explicit operator bool() const { return m_socket != nullptr; }

    CClnSocket& MakeNew() {
        Close();
        m_socket.reset(new CClnSocket);
        return *m_socket;
    }
    void Close() {
        if (m_socket) {
            m_socket->Disconnect();
            m_socket.reset();
        }
    }

 private:
    struct LaterDeleter {
        void operator()(CClnSocket* socket) const { socket->deleteLater(); }
    };
    std::unique_ptr<CClnSocket, LaterDeleter> m_socket;
};
