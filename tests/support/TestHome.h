// The world of one test: a drive C:, a temporary folder and a settings file of its own, made before the test and
// removed after it. Installed once by TestMain.
#pragma once

#include <gtest/gtest.h>

#include <QString>
#include <QTemporaryDir>
#include <memory>

class TestHome : public testing::EmptyTestEventListener {
 public:
    TestHome();
    ~TestHome() override;

    void OnTestStart(const testing::TestInfo&) override { Renew(); }
    void OnTestEnd(const testing::TestInfo&) override { Renew(); }

    static QString DriveC();      // native path of the running test's drive C:, without a closing slash
    static QString KeptFolder();  // a temporary folder whose files outlive the test, for people to look at

 private:
    void Renew();
    std::unique_ptr<QTemporaryDir> m_folder;
};
