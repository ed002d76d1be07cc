#include "installer/Firewall.h"

#include <QFileInfo>
#include <QProcess>

#include "installer/Places.h"
#include "installer/SetupFiles.h"

namespace {

constexpr QLatin1String AnswerPort("11027/udp");  // of link/InstrumentFinder.cpp

bool RunFirewallTool(const QString& tool, const QStringList& arguments) {
    if (!Places::AreForEverybody() || !QFileInfo(tool).isExecutable()) return false;
    QProcess process;
    process.start(tool, arguments);
    process.closeWriteChannel();
    return process.waitForFinished() && process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
}

bool TellUfw(const QStringList& arguments) {
    return RunFirewallTool(QStringLiteral("/usr/sbin/ufw"), arguments);
}

// It keeps its rules twice: those in force, and those for its next start.
void TellFirewalld(const QString& option) {
    const QString tool = QStringLiteral("/usr/bin/firewall-cmd");
    RunFirewallTool(tool, {option});
    RunFirewallTool(tool, {QStringLiteral("--permanent"), option});
}

bool IsUfwOn() {
    return ReadLines(QStringLiteral("/etc/ufw/ufw.conf")).value_or(QStringList()).contains(u"ENABLED=yes");
}

}  // namespace

QString OpenFirewall() {
    TellFirewalld(QStringLiteral("--add-port=") + AnswerPort);
    if (TellUfw({QStringLiteral("allow"), AnswerPort}) || !IsUfwOn()) return {};
    return QStringLiteral("If no instrument appears: sudo ufw allow ") + AnswerPort;
}

void CloseFirewall() {
    TellFirewalld(QStringLiteral("--remove-port=") + AnswerPort);
    TellUfw({QStringLiteral("delete"), QStringLiteral("allow"), AnswerPort});
}
