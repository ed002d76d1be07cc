#include "Instrument.h"

#include "Bytes.h"
#include "Codes.h"
#include "Log.h"
#include "Settings.h"

namespace sim {

namespace {

constexpr int AnyLength = -1;

}  // namespace

struct Instrument::Rule {
    int length;
    // Limits of a plain 16-bit value; equal limits: not checked.
    int least = 0;
    int most = 0;
    std::function<void(Instrument&, const QByteArray&)> act = nullptr;
};

const std::map<uint32_t, Instrument::Rule>& Instrument::Rules() {
    using I = Instrument;
    using B = QByteArray;
    static const std::map<uint32_t, Rule> rules = {
        {BeamCount, {2, 0, 0, [](I& i, const B& p) { i.m_beams.TakeCount(p); }}},
        {BeamSampleCounts, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_beams.TakeSampleCounts(p); }}},
        {BeamRecords, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_beams.TakeRecords(p); }}},
        {Prf, {2, 16, 5000}},
        {FiringLevel, {2, 0, 11}},
        {ConnectedSwitch, {4}},
        {BeamFormat, {6, 0, 0, [](I& i, const B& p) { i.m_beams.TakeBeamFormat(p); }}},
        {InstrumentMode, {2, 0, 0, [](I& i, const B& p) { i.m_outputs.modeRequested(ValueAt<int16_t>(p, 0)); }}},
        {Acquisition, {2, 0, 3, [](I& i, const B& p) { i.m_outputs.acquisitionSet(ValueAt<int16_t>(p, 0)); }}},
        {Filter, {2, 0, 1}},
        {LowestFrequency, {4}},
        {HighestFrequency, {4}},
        {Display, {2, 0, 4}},
        {Reject, {2, 0, 99}},
        {FreezeMode, {2}},
        {AskEncoderNames, {0, 0, 0, [](I& i, const B&) { i.SendNames(EncoderNames, i.m_encoders.GetNames()); }}},
        {ResetEncoder, {0, 0, 0, [](I& i, const B&) { i.m_encoders.Reset(); }}},
        {AddEncoder, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Add(p); }}},
        {SetEncoderRatio, {4, 0, 0, [](I& i, const B& p) { i.m_encoders.SetRatio(p); }}},
        {RemoveEncoder, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Remove(p); }}},
        {RenameEncoder, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Rename(p); }}},
        {SelectEncoder, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Select(p); }}},
        {StoreEncoderRatio, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.StoreRatio(p); }}},
        {NextFrame, {0, 0, 0, [](I& i, const B&) { i.m_outputs.frameRequested(); }}},
        {CouplingLost, {0}},
        {SetupDisplay, {8}},
        {SetupFormat, {10, 0, 0, [](I& i, const B& p) { i.m_beams.TakeRunFormat(p); }}},
        {AskEncoderList, {0, 0, 0, [](I& i, const B&) { i.SendNames(EncoderList, i.m_encoders.GetList()); }}},
        {DataRate, {4, 0, 0, [](I& i, const B& p) { i.m_outputs.rateSet(ValueAt<float>(p, 0)); }}},
    };
    return rules;
}

Instrument::Instrument(Settings& settings, Log& log, Outputs outputs)
    : m_settings(settings),
      m_log(log),
      m_outputs(std::move(outputs)),
      m_beams(log),
      m_encoders(log),
      m_conv(settings, log) {}

void Instrument::Take(uint32_t code, const QByteArray& payload) {
    Received& received = m_received[code];
    ++received.count;
    received.last = payload;

    const auto found = Rules().find(code);
    if (found == Rules().end()) {
        TakeConv(int(code - ConvBase), payload);
        return;
    }
    const Rule& rule = found->second;
    const QString command = QStringLiteral("command 0x%1").arg(code, 4, 16, QLatin1Char('0'));
    if (rule.length != AnyLength && payload.size() != rule.length) {
        m_log.Violation(QStringLiteral("%1 with %2 bytes").arg(command).arg(payload.size()));
        return;
    }
    if (rule.least < rule.most) {
        const auto value = ValueAt<int16_t>(payload, 0);
        if (value < rule.least || value > rule.most) {
            m_log.Violation(QStringLiteral("%1 with value %2").arg(command).arg(value));
            return;
        }
    }
    if (rule.act) {
        rule.act(*this, payload);
    }
}

void Instrument::TakeConv(int number, const QByteArray& payload) {
    if (!m_settings.model->queued || number < 0 || !m_conv.Take(number, payload)) {
        m_log.Violation(QStringLiteral("unknown command 0x%1").arg(number + int(ConvBase), 4, 16, QLatin1Char('0')));
        return;
    }
    if (number == ConvMenuOpened) {
        QByteArray count;
        Put(count, int16_t(m_settings.convChannels));
        m_outputs.send(ConvChannelCount, count);
    } else if (number == ConvMask) {
        SendLayout();
    }
}

void Instrument::SendLayout() {
    QByteArray layout = m_conv.GetLayout();
    if (const auto fault = m_settings.faults.Take("bad-layout")) {
        if (*fault == QLatin1String("short")) {
            layout.chop(4);
        } else {
            const bool count = *fault == QLatin1String("count");
            Overwrite(layout, count ? 4 : 0, int32_t(count ? 0x7FFFFFFF : -1));
        }
    }
    m_outputs.send(ConvLayout, layout);
}

void Instrument::SendNames(uint32_t code, const QByteArray& payload) {
    QByteArray bytes = payload;
    if (const auto fault = m_settings.faults.Take("bad-names")) {
        if (*fault == QLatin1String("open")) {
            bytes.chop(2);
        } else {
            Overwrite(bytes, 0, int16_t(32767));
            bytes.truncate(10);
        }
    }
    m_outputs.send(code, bytes);
}

Instrument::Received Instrument::GetReceived(uint32_t code) const {
    const auto found = m_received.find(code);
    return found == m_received.end() ? Received{} : found->second;
}

}  // namespace sim
