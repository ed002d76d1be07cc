#include <QScopedValueRollback>
#include <QStandardPaths>

#include "base/AppState.h"
#include "platform/OutsideProgram.h"
#include "platform/Paths.h"
#include "postproc/HandOver.h"
#include "setup/ScanSetup.h"

namespace {

using testing::ElementsAre;

TEST(HandOver, PublishesOnAnAnswerAndElseStartsOnceWithTheLatestPath) {
    constexpr int Message = 0xC123;
    const QScopedValueRollback registered(AppState::Get().handOverMessage, Message);
    QStringList steps;
    HandOver handOver({[&](HandOver::Code code) { steps << QString::number(code); },
                       [&](const QString& path) { steps << "publish " + path; },
                       [&](const QString& path) { steps << "start " + path; }},
                      std::chrono::milliseconds(0));
    const auto takeSteps = [&] {
        for (int i = 0; i < 3; ++i) QCoreApplication::processEvents();
        return std::exchange(steps, {});
    };

    handOver.Offer("Z:\\a.msc");
    EXPECT_FALSE(handOver.OnMessage(Message + 1, HandOver::PathWanted));
    handOver.OnMessage(Message, HandOver::FileReady);  // our own broadcast
    handOver.OnMessage(Message, HandOver::PathWanted);
    EXPECT_THAT(takeSteps(), ElementsAre("101", "publish /a.msc", "102"));

    handOver.Offer("Z:\\b.msc");
    handOver.Offer("Z:\\c.msc");
    EXPECT_THAT(takeSteps(), ElementsAre("101", "101", "start /c.msc"));
}

TEST(HandOver, NamesStayInTheDataRootAndKeepTheirDots) {
    for (const auto& [name, kind, file] : {std::tuple("West - Root.MSB", KindSector, "West - Root.msc"),
                                           {"East - Plate 0.8 in", KindAsymmetric, "East - Plate 0.8 in.cas"},
                                           {"West - x/../../Pipe.tkm", KindCurved, "Pipe.tmc"}})
        EXPECT_EQ(GetHandOverPath(name, kind), Paths::Join(AppState::Get().dataRoot, file));
}

TEST(HandOver, ASharedTextIsTheLatestAndEndsWithItsOwner) {
    const QString name = QString("KVorlTest%1").arg(QCoreApplication::applicationPid());
    QFile memory("/dev/shm/" + name);
    {
        SharedText text;
        ASSERT_TRUE(text.Publish(name, "a longer one") && text.Publish(name, "ab") && memory.open(QFile::ReadOnly));
        EXPECT_EQ(memory.readAll(), QByteArray("a\0b\0\0\0", 6));
    }
    EXPECT_FALSE(memory.exists());
}

TEST(HandOver, AProgramStartsInItsFolderAndGetsAPathAsOneArgument) {
    const QString path = "West - a; b $HOME.msc";
    ASSERT_TRUE(Paths::CreateFolder("C:\\Office"));
    ASSERT_TRUE(StartProgram(Paths::FromNative(QStandardPaths::findExecutable("touch")), {path}, "C:\\Office"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return Paths::FileExists("C:\\Office\\" + path); }, 30000));
    EXPECT_FALSE(StartProgram("C:\\Office\\Missing", {}, "C:\\Office"));
}

}  // namespace
