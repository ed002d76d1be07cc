// What the tests of the pulser-receiver put around a set-up: a law with given delays, an instrument link and a hub that
// write down what they are asked, and an A-scan window that remembers what it shows.
#pragma once

#include <QByteArray>
#include <QStringList>
#include <algorithm>
#include <vector>

#include "platform/Registry.h"
#include "setup/DeviceLink.h"
#include "setup/ScanSetup.h"
#include "setup/SetupHub.h"
#include "setup/SetupMakers.h"

class GivenLaw : public CBaseFocalLaw2D {
 public:
    using CBaseFocalLaw2D::CBaseFocalLaw2D;
    float GetUSVelocity() const override { return velocity; }
    float GetProbeDelay() const override { return probeDelay; }
    int GetPulserMode() const override { return pulserMode; }
    int GetRcvAperture() const override { return receiveAperture; }
    void Recalculate() override { ++recalculated; }
    Delays& Delay(Side side) { return m_sides[side].delays; }

    float velocity = 5900;
    float probeDelay = 0;
    int pulserMode = 0;
    int receiveAperture = 16;
    int recalculated = 0;
};

// Commands as "1012 0100": code, then the payload's bytes.
class RecordingLink : public CDeviceLink {
 public:
    RecordingLink() { Set(this); }
    ~RecordingLink() override { Set(nullptr); }
    bool IsUp() const override { return true; }
    void Send(uint32_t code, std::span<const uint8_t> payload) override {
        const QByteArray bytes(reinterpret_cast<const char*>(payload.data()), static_cast<qsizetype>(payload.size()));
        sent << (QString::number(code, 16) + ' ' + QString::fromLatin1(bytes.toHex())).trimmed();
    }
    bool SetBlocked(bool) override { return false; }
    QString Take() { return std::exchange(sent, {}).join(QStringLiteral(", ")); }

    QStringList sent;
};

class RecordingHub : public CSetupHub {
 public:
    RecordingHub() { Set(this); }
    ~RecordingHub() override {
        for (ScanSetup* setup : setups) setup->SetHub(nullptr);
        Set(nullptr);
    }
    void AppendSetup(ScanSetup* setup) override {
        setups.push_back(setup);
        setup->SetHub(this);
    }
    void UnlinkSetup(ScanSetup* setup) override {
        std::erase(setups, setup);
        setup->SetHub(nullptr);
    }
    ScanSetup* GetSetup(int n) const override {
        return n >= 0 && n < GetSetupCount() ? setups[static_cast<size_t>(n)] : nullptr;
    }
    int GetSetupCount() const override { return static_cast<int>(setups.size()); }
    int GetSetupSampleOffset(const ScanSetup*) const override { return 800; }
    void PropagatePulserChange(int id, float value, bool, ScanSetup*) override {
        propagated << QStringLiteral("%1=%2").arg(id).arg(static_cast<double>(value));
    }
    void StepParamOnAllSetups(bool, CPulrecParam*) override {}
    void SendBeamCount() override {}
    void SendBeamSampleCounts() override { ++sampleCounts; }
    void SendBeamRecords() override { ++records; }

    std::vector<ScanSetup*> setups;
    QStringList propagated;
    int records = 0;
    int sampleCounts = 0;
};

class RecordingView : public CAScanView {
 public:
    void SetSource(CAScanSource* from) override { source = from; }
    CAScanSource* GetSource() const override { return source; }
    void SetDisplayMode(int mode) override { Called(), displayMode = mode; }
    void SetAScan(int, std::span<const int16_t, 400>) override { Called(); }
    void SetCurveGain(int curve, int16_t dB, bool) override { Called(), gains[static_cast<size_t>(curve)] = dB; }
    void ShowCurve(int curve, bool on, bool) override { Called(), curves[static_cast<size_t>(curve)] = on; }
    void SetCurvesVisible(bool on) override { Called(), visible = on; }
    bool AreCurvesVisible() const override { return visible; }
    void SetRawState(int state) override { Called(), rawState = state; }
    void ShowRawAScan(const int16_t*, int) override { Called(); }
    void SetGate(int, bool, float, float, int16_t) override { Called(); }
    void SetMarker(int, float, float) override {}

    CAScanSource* source = nullptr;
    int calls = 0;
    int displayMode = -1;
    int rawState = -1;
    bool visible = false;
    std::array<int, 4> gains{};
    std::array<bool, 4> curves{};

 private:
    void Called() { ++calls; }
};

struct PulrecWorld {
    explicit PulrecWorld(ScanSetupOptions options = {.side = 1, .registerInHub = true}) {
        SetupMakers::Get().laws[options.kind] = [](ScanSetup* owner) { return std::make_unique<GivenLaw>(owner); };
        setup = std::make_unique<ScanSetup>(options);
        link.sent.clear();
        hub.records = hub.sampleCounts = 0;
    }
    ~PulrecWorld() { SetupMakers::Get().laws.clear(); }

    CPulrec& Pulrec() { return *setup->GetPulrec(); }
    CBaseMeasure& Measure() { return *setup->GetMeasure(); }
    GivenLaw& Law() { return static_cast<GivenLaw&>(*setup->GetFocalLaw()); }
    const BEAM_RECORD& Record(size_t shot = 0) { return setup->GetShotTable().GetBeamRecords()[shot]; }
    int Value(int item) { return Pulrec().GetIntValue(item); }
    // Steps up (or down) so many times and answers the values on the way.
    QString Walk(int item, bool up, int steps) {
        QStringList values;
        for (int i = 0; i < steps; ++i) {
            up ? Pulrec().Increase(item) : Pulrec().Decrease(item);
            values << QString::number(Value(item));
        }
        return values.join(QLatin1Char(' '));
    }

    // An echo in gate A, which covers the whole trace.
    void Echo(int column, int height) {
        CBaseMeasure& measure = Measure();
        measure.SetItemValue(CBaseMeasure::aStart, 0);
        measure.SetItemValue(CBaseMeasure::aWidth, Pulrec().GetValue(CPulrec::Range));
        measure.SetItemValue(CBaseMeasure::aThreshold, 1);
        if (measure.GetIntValue(CBaseMeasure::aSwitch) == 0) measure.Increase(CBaseMeasure::aSwitch);
        measure.UpdateGates(CBaseMeasure::BothGates);
        CPulrec::Trace trace{};
        trace[static_cast<size_t>(column)] = static_cast<int16_t>(height);
        measure.EvaluateAScan(trace.data(), CPulrec::TraceSize);
    }
    bool RecordEcho(int column, int height) {
        Echo(column, height);
        const int before = Value(CPulrec::DacPoints);
        Pulrec().Increase(CPulrec::DacPoints);
        return Value(CPulrec::DacPoints) == before + 1;
    }

    RecordingLink link;
    RecordingHub hub;
    std::unique_ptr<ScanSetup> setup;
};
