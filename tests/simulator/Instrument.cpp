#include "Instrument.h"

#include "Bytes.h"
#include "Log.h"
#include "Settings.h"

namespace sim {

namespace {

constexpr int AnyLength = -1;
constexpr uint32_t ConvBase = 0x3000;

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
        {0x1000, {2, 0, 0, [](I& i, const B& p) { i.m_beams.TakeCount(p); }}},
        {0x1001, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_beams.TakeSampleCounts(p); }}},
        {0x1003, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_beams.TakeRecords(p); }}},
        {0x1004, {2, 16, 5000}},
        {0x1005, {2, 0, 11}},
        {0x1006, {4}},
        {0x1008, {6, 0, 0, [](I& i, const B& p) { i.m_beams.TakeBeamFormat(p); }}},
        {0x1009, {2, 0, 0, [](I& i, const B& p) { i.m_outputs.modeRequested(ValueAt<int16_t>(p, 0)); }}},
        {0x1010, {2, 0, 3, [](I& i, const B& p) { i.m_outputs.acquisitionSet(ValueAt<int16_t>(p, 0)); }}},
        {0x1012, {2, 0, 1}},
        {0x1013, {4}},
        {0x1014, {4}},
        {0x1015, {2, 0, 4}},
        {0x1016, {2, 0, 99}},
        {0x1019, {2}},
        {0x1020, {0, 0, 0, [](I& i, const B&) { i.SendNames(0x1005, i.m_encoders.GetNames()); }}},
        {0x1021, {0, 0, 0, [](I& i, const B&) { i.m_encoders.Reset(); }}},
        {0x1022, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Add(p); }}},
        {0x1023, {4, 0, 0, [](I& i, const B& p) { i.m_encoders.SetRatio(p); }}},
        {0x1024, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Remove(p); }}},
        {0x1025, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Rename(p); }}},
        {0x1026, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.Select(p); }}},
        {0x1027, {AnyLength, 0, 0, [](I& i, const B& p) { i.m_encoders.StoreRatio(p); }}},
        {0x1030, {0, 0, 0, [](I& i, const B&) { i.m_outputs.frameRequested(); }}},
        {0x1034, {0}},
        {0x1035, {8}},
        {0x1036, {10, 0, 0, [](I& i, const B& p) { i.m_beams.TakeRunFormat(p); }}},
        {0x1038, {0, 0, 0, [](I& i, const B&) { i.SendNames(0x2003, i.m_encoders.GetList()); }}},
        {0x104F, {4, 0, 0, [](I& i, const B& p) { i.m_outputs.rateSet(ValueAt<float>(p, 0)); }}},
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
    if (number == 4) {
        QByteArray count;
        Put(count, int16_t(m_settings.convChannels));
        m_outputs.send(0x4002, count);
    } else if (number == 10) {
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
    m_outputs.send(0x4001, layout);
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
