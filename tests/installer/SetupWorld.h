// An ordinary user with a home folder of his own, and a made-up payload of three small files. Root becomes such a user
// for the time of the test.
#pragma once

#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <QDirIterator>

#include "installer/Installation.h"
#include "installer/SetupFiles.h"
#include "tests/support/TestHome.h"

class SetupWorld : public testing::Test {
 protected:
    void SetUp() override {
        if (getuid() != 0) return;
        constexpr uid_t Nobody = 65534;
        if (chown(qPrintable(home), Nobody, Nobody) != 0 && errno == EINVAL) {
            ASSERT_FALSE(qEnvironmentVariableIsSet("KVORL_CONTINUOUS")) << "there is no user but root";
            GTEST_SKIP() << "There is no user but root here, and the installer is tested as another.";
        }
        for (const QString& folder : {ParentFolder(home), home, payload})
            ASSERT_EQ(chown(qPrintable(folder), Nobody, Nobody), 0);
        ASSERT_EQ(seteuid(Nobody), 0);
    }
    void TearDown() override {
        ASSERT_EQ(seteuid(getuid()), 0);
        prctl(PR_SET_DUMPABLE, 1);  // a change of user clears that, and the leak check needs it
    }

    // Each file holds `version`. `keys` replace those of the script.
    SetupScript MakePayload(const QString& version, const QString& library = "lib/one.so", const QString& keys = {}) {
        for (const QString& name : {QString("Probe"), library, QString("setup")}) Put(payload + '/' + name, version);
        for (const char* program : {"/Probe", "/setup"})
            QFile::setPermissions(payload + program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        Put(payload + "/setup.lst",
            QString("[Global]\nTitle=The Probe\nExeName=Probe\nTarget=$(ProgramFiles)\\The Probe\n%1\n"
                    "[Files]\nProbe,,0,0,0,0\n%2,,0,0,0,0\nsetup,KUInst,0,0,0,0\n")
                .arg(keys, library));
        return ReadSetupScript(payload + "/setup.lst").value();
    }
    QString InstallQuietly(const SetupScript& script) const {
        return Install(script, payload, [](const QString&) {});
    }

    static void Put(const QString& path, const QString& text) { ASSERT_EQ(WriteText(path, text), ""); }
    static QString TextOf(const QString& path) { return ReadLines(path).value_or(QStringList{"missing"}).join('\n'); }
    // All below the folder: "NAME=CONTENT" for files of one line, else the name, which for folders ends in "/".
    static QStringList Listing(const QString& folder) {
        QStringList names;
        QDirIterator it(folder, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (it.hasNext()) {
            const QFileInfo entry = it.nextFileInfo();
            const QString text = entry.isDir() ? "/" : '=' + TextOf(entry.filePath());
            names += entry.filePath().mid(folder.size() + 1) + (text.contains('\n') ? "" : text);
        }
        names.sort();
        return names;
    }

    const QString home = TestHome::DriveC();
    const QString payload = QDir::tempPath();
    const QString programs = home + "/.local/opt";
    const QString target = programs + "/The Probe";
    const QString menu = home + "/.local/share/applications";
    const QString entry = menu + "/Probe.desktop";
};
