#include "ConvUnit.h"

#include "Bytes.h"
#include "Codes.h"
#include "Log.h"
#include "Settings.h"

namespace sim {

namespace {

enum FormatFlag { HasSamples = 1, HasAvailability = 2, HasPosition = 4 };

constexpr int16_t RfDisplay = 3;
constexpr int FullScreen = 511;

}  // namespace

struct ConvUnit::Rule {
    int number;
    int length;  // -1: depends on the payload
    void (ConvUnit::*take)(const QByteArray& payload) = nullptr;
};

std::span<const ConvUnit::Rule> ConvUnit::GetRules() {
    static constexpr Rule rules[] = {
        {ConvFullSetup, -1, &ConvUnit::TakeFullSetup},
        {ConvWindow, 10, &ConvUnit::TakeWindow},
        {ConvActiveChannel, 2, &ConvUnit::TakeActiveChannel},
        {ConvMenuOpened, 0},
        {ConvStart, 0, &ConvUnit::TakeStart},
        {ConvFilterBand, 8},
        {ConvFormat, 2, &ConvUnit::TakeFormat},
        {ConvMask, 8, &ConvUnit::TakeMask},
        {ConvNextFrame, 0},
        {ConvCurveTable, 1601, &ConvUnit::TakeCurveTable},
        {ConvLinkSwitch, 4},
    };
    return rules;
}

bool ConvUnit::Take(int number, const QByteArray& payload) {
    const std::span rules = GetRules();
    const auto rule = std::find_if(rules.begin(), rules.end(), [=](const Rule& r) { return r.number == number; });
    if (rule == rules.end()) {
        return false;
    }
    if (rule->length >= 0 && payload.size() != rule->length) {
        m_log.Violation(QStringLiteral("conventional command %1 with %2 bytes").arg(number).arg(payload.size()));
    } else if (rule->take) {
        (this->*rule->take)(payload);
    }
    return true;
}

void ConvUnit::TakeStart(const QByteArray&) {
    m_started = true;
}

void ConvUnit::TakeFormat(const QByteArray& payload) {
    m_format = ValueAt<int16_t>(payload, 0);
}

void ConvUnit::TakeCurveTable(const QByteArray& payload) {
    if (uint8_t(payload[0]) >= MostChannels) {
        m_log.Violation(QStringLiteral("curve table for channel %1").arg(uint8_t(payload[0])));
    }
}

void ConvUnit::TakeFullSetup(const QByteArray& payload) {
    constexpr int PlainSize = 1656;
    constexpr int EchoSize = 1666;
    const bool plain = payload.size() == PlainSize && ValueAt<int32_t>(payload, 1644) == 0;
    const bool echo = payload.size() == EchoSize && ValueAt<int32_t>(payload, 1644) == 1;
    if (!plain && !echo) {
        m_log.Violation(QStringLiteral("conventional set-up with %1 bytes").arg(payload.size()));
        return;
    }
    const auto number = ValueAt<int16_t>(payload, 0);
    const auto display = ValueAt<int16_t>(payload, 24);
    const auto points = ValueAt<int16_t>(payload, 34);
    const auto dacMode = ValueAt<int16_t>(payload, 36);
    if (number < 0 || number >= MostChannels || display < 0 || display > 4 || points < 1 || points > 4096 ||
        dacMode < 0 || dacMode > 4 || ValueAt<uint64_t>(payload, payload.size() - 8) != 0) {
        m_log.Violation(QStringLiteral("conventional set-up: channel %1, display %2, points %3, curve mode %4")
                            .arg(number)
                            .arg(display)
                            .arg(points)
                            .arg(dacMode));
        return;
    }
    m_channels[size_t(number)].display = display;
    m_channels[size_t(number)].points = points;
}

void ConvUnit::TakeWindow(const QByteArray& payload) {
    const auto points = ValueAt<int16_t>(payload, 0);
    if (points < 1 || points > 4096) {
        m_log.Violation(QStringLiteral("conventional window with %1 points").arg(points));
    } else if (m_single >= 0) {  // with several channels the command doesn't tell which one is meant
        m_channels[size_t(m_single)].points = points;
    }
}

void ConvUnit::TakeActiveChannel(const QByteArray& payload) {
    const auto number = ValueAt<int16_t>(payload, 0);
    if (number < -1 || number >= MostChannels) {
        m_log.Violation(QStringLiteral("active conventional channel %1").arg(number));
        return;
    }
    m_single = number;
}

void ConvUnit::TakeMask(const QByteArray& payload) {
    for (int channel = 0; channel < MostChannels; ++channel) {
        m_channels[size_t(channel)].active = payload[channel] != 0;
    }
}

QByteArray ConvUnit::GetLayout() const {
    QByteArray payload;
    int32_t offset = 0;
    for (const Channel& channel : m_channels) {
        Put(payload, channel.active ? offset : 0);
        Put(payload, channel.active ? int32_t(channel.points) : 0);
        offset += channel.active ? channel.points : 0;
    }
    return payload;
}

QByteArray ConvUnit::MakeFrame(int frame, float position, int32_t ticks) const {
    QByteArray payload;
    Put(payload, uint8_t(m_format));
    Put(payload, m_single);
    const int32_t availability = m_settings.encoder ? 1 : 0;
    if (m_single >= 0 && (m_format & HasSamples)) {
        const Channel& channel = m_channels[size_t(m_single)];
        Put(payload, channel.display);
        Put(payload, uint16_t(channel.points));
        PutSamples(payload, m_single, frame);
        if (m_format & HasAvailability) {
            Put(payload, availability);
        }
        if (m_format & HasPosition) {
            Put(payload, position);
            Put(payload, ticks);
        }
        return payload;
    }
    Put(payload, availability);
    Put(payload, position);
    Put(payload, ticks);
    if (m_format & HasSamples) {
        for (int channel = 0; channel < MostChannels; ++channel) {
            if (m_channels[size_t(channel)].active) {
                PutSamples(payload, channel, frame);
            }
        }
    }
    return payload;
}

void ConvUnit::PutSamples(QByteArray& payload, int channel, int frame) const {
    const Channel& setup = m_channels[size_t(channel)];
    const bool rf = setup.display == RfDisplay;
    for (int i = 0; i < setup.points; ++i) {
        int value = (31 * channel + i + 13 * frame) % 512;
        if (m_settings.weld) {
            const int distance = std::abs(i - setup.points / 3);
            value = distance < 5 ? 400 - 80 * distance : 8;
        }
        // RF samples lie about the middle, 256 counts for full screen.
        Put(payload, int16_t(rf ? FullScreen + (i % 2 == 0 ? value / 2 : -value / 2) : value));
    }
}

}  // namespace sim
