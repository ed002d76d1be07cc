// The instrument behind its sockets: checks every command against the protocol, refuses what it can't carry out,
// keeps what the others set and answers them. Made anew by the session for each client.
#pragma once

#include <QByteArray>
#include <cstdint>
#include <functional>
#include <map>

#include "BeamTables.h"
#include "Codes.h"
#include "ConvUnit.h"
#include "Encoders.h"

namespace sim {

struct Settings;

class Instrument {
 public:
    struct Outputs {
        std::function<void(uint32_t code, const QByteArray& payload)> send;
        std::function<void(int mode)> modeRequested;
        std::function<void(int mode)> acquisitionSet;
        std::function<void()> frameRequested;
        std::function<void(float rate)> rateSet;
    };

    Instrument(Settings& settings, Log& log, Encoders& encoders, Outputs outputs);

    void Take(uint32_t code, const QByteArray& payload);

    // What was uploaded is being fired, so it must be whole by now.
    void VerifyFired();
    // The client has closed the connection, with no fault to drive it away.
    void VerifyFarewell();

    int GetAcquisitionMode() const { return m_mode; }
    const BeamTables& GetBeams() const { return m_beams; }
    const ConvUnit& GetConvUnit() const { return m_conv; }

    // How often a command came, and its last payload.
    struct Received {
        int count = 0;
        QByteArray last;
    };
    Received GetReceived(uint32_t code) const;
    int CountCommands() const;

 private:
    struct Rule;
    static const std::map<uint32_t, Rule>& Rules();

    void TakeConv(int number, const QByteArray& payload);
    void TakeMode(int mode);
    void TakeAcquisition(int mode);
    void TakeFrameRequest();
    void SendNames(uint32_t code, const QByteArray& payload);
    void SendLayout();

    Settings& m_settings;
    Log& m_log;
    Outputs m_outputs;
    BeamTables m_beams;
    Encoders& m_encoders;
    ConvUnit m_conv;
    std::map<uint32_t, Received> m_received;
    bool m_opened = false;
    int m_mode = Stopped;
};

}  // namespace sim
