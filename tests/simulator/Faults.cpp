#include "Faults.h"

#include <QStringList>
#include <algorithm>

namespace sim {

namespace {

struct FaultKind {
    const char* name;
    int defaultFrames;  // -1: lasts
};

constexpr FaultKind Kinds[] = {
    {"refuse", -1},     {"one-socket", -1},     {"no-ack", -1},       {"double-ack", -1},  {"late-ack", -1},
    {"cut-head", 1},    {"cut-payload", 1},     {"reset", 1},         {"split", -1},       {"huge", 1},
    {"odd", 1},         {"short-tail", 1},      {"wrong-size", 1},    {"unknown-code", 1}, {"silence", -1},
    {"slow-reader", 1}, {"flood", -1},          {"bad-layout", -1},   {"bad-conv", 1},     {"bad-names", -1},
    {"bad-udp", -1},    {"forget-request", -1}, {"conv-silence", -1},
};

}  // namespace

bool FaultList::Add(const QString& spec) {
    QStringList parts = spec.split(':');
    const QString name = parts.takeFirst();
    const auto* kind = std::find_if(std::begin(Kinds), std::end(Kinds),
                                    [&](const FaultKind& k) { return name == QLatin1String(k.name); });
    if (kind == std::end(Kinds)) return false;
    Fault fault{name, {}, m_frame, kind->defaultFrames};
    for (const QString& part : parts) {
        bool ok = true;
        if (part.startsWith(QLatin1String("after=")))
            fault.firstFrame = m_frame + part.mid(6).toInt(&ok);
        else if (part.startsWith(QLatin1String("for=")))
            fault.left = part.mid(4).toInt(&ok);
        else
            fault.argument = part;
        if (!ok) return false;
    }
    std::erase_if(m_faults, [&](const Fault& other) { return other.name == name; });
    m_faults.push_back(fault);
    m_wasAny = true;
    return true;
}

std::optional<QString> FaultList::Find(const char* name) const {
    for (const Fault& fault : m_faults)
        if (fault.name == QLatin1String(name) && m_frame >= fault.firstFrame && fault.left != 0) return fault.argument;
    return std::nullopt;
}

std::optional<QString> FaultList::Take(const char* name) {
    auto argument = Find(name);
    if (argument) {
        for (Fault& fault : m_faults)
            if (fault.name == QLatin1String(name) && fault.left > 0) --fault.left;
    }
    return argument;
}

}  // namespace sim
