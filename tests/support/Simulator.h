// Starts the simulated instrument and steers it while a test runs. A breach of the protocol fails the test. For the
// tests of every room from link upwards; options and control lines are listed in tests/simulator/README.md.
// Each process has an address of its own for it, and the program searches only there: others may run beside it.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <QHostAddress>
#include <QProcess>
#include <QTcpSocket>
#include <QTemporaryFile>
#include <QThread>

#include "base/AppState.h"
#include "platform/Registry.h"

class Simulator {
 public:
    explicit Simulator(const QStringList& options = {}) {
        Registry::Create(AppRegistryKey).WriteText("DiscoveryTargets", GetAddress());
        EXPECT_TRUE(m_log.open());
        m_process.setProcessChannelMode(QProcess::MergedChannels);
        m_process.setStandardOutputFile(m_log.fileName());  // a pipe that nobody reads would stop it
        m_process.start(QStringLiteral(KVORL_SIMULATOR),
                        QStringList{"--address", GetAddress(), "--control", QString::number(ControlPort)} + options);
        for (int i = 0; i < 1500 && m_control.state() != QAbstractSocket::ConnectedState; ++i) {
            QThread::msleep(20);
            m_control.connectToHost(GetAddress(), ControlPort);
            m_control.waitForConnected(1000);
        }
        EXPECT_EQ(m_control.state(), QAbstractSocket::ConnectedState) << ReadLog().toStdString();
    }
    ~Simulator() {
        if (m_process.state() != QProcess::NotRunning) {
            m_process.kill();
            m_process.waitForFinished();
            EXPECT_EQ(ReadBreaches(), "");
        }
    }

    static QString GetAddress() { return QHostAddress(0x7F000000 + quint32(getpid())).toString(); }

    // The answer without its "ok".
    QString Ask(const QString& line) {
        m_control.write(line.toUtf8() + '\n');
        while (!m_control.canReadLine() && m_control.waitForReadyRead(10000)) {
        }
        const QString answer = QString::fromUtf8(m_control.readLine()).trimmed();
        EXPECT_TRUE(answer.startsWith(QLatin1String("ok"))) << line.toStdString() << ": " << answer.toStdString();
        return answer.mid(3);
    }
    int CountReceived(uint32_t code) { return Ask(QStringLiteral("received %1").arg(code)).section(' ', 0, 0).toInt(); }
    QString GetLast(uint32_t code) { return Ask(QStringLiteral("received %1").arg(code)).section(' ', 1); }

    // The program has left; the log shows no breach of the protocol.
    testing::AssertionResult IsClean() {
        Ask(QStringLiteral("expect-idle"));
        Ask(QStringLiteral("quit"));
        m_process.waitForFinished();
        if (m_process.exitStatus() == QProcess::NormalExit && m_process.exitCode() == 0)
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << ReadBreaches() << "\nThe log ends:\n"
                                           << ReadLog().right(4000).toStdString();
    }

 private:
    static constexpr uint16_t ControlPort = 19386;

    QString ReadLog() {
        m_log.seek(0);
        return QString::fromUtf8(m_log.readAll());
    }
    std::string ReadBreaches() { return ReadLog().split('\n').filter("VIOLATION").mid(0, 10).join('\n').toStdString(); }

    QTemporaryFile m_log;
    QProcess m_process;
    QTcpSocket m_control;
};
