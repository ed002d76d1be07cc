// Starts the simulated instrument and steers it while a test runs. At the end it tells whether the program kept to the
// protocol.
#pragma once

#include <gtest/gtest.h>

#include <QProcess>
#include <QTcpSocket>
#include <QThread>

class Simulator {
 public:
    explicit Simulator(const QStringList& options = {}) {
        m_process.setProcessChannelMode(QProcess::MergedChannels);
        m_process.start(QStringLiteral(KVORL_SIMULATOR),
                        QStringList{"--control", QString::number(ControlPort)} + options);
        for (int i = 0; i < 200 && m_control.state() != QAbstractSocket::ConnectedState; ++i) {
            QThread::msleep(20);
            m_control.connectToHost(QStringLiteral("127.0.0.1"), ControlPort);
            m_control.waitForConnected(1000);
        }
        EXPECT_EQ(m_control.state(), QAbstractSocket::ConnectedState) << m_process.readAll().toStdString();
    }
    ~Simulator() {
        if (m_process.state() != QProcess::NotRunning) {
            m_process.kill();
            m_process.waitForFinished();
        }
    }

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
        if (m_process.exitStatus() == QProcess::NormalExit && m_process.exitCode() == 0) {
            return testing::AssertionSuccess();
        }
        return testing::AssertionFailure() << m_process.readAll().right(20000).toStdString();
    }

 private:
    static constexpr uint16_t ControlPort = 19386;

    QProcess m_process;
    QTcpSocket m_control;
};
