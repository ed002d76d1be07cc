#include <gmock/gmock.h>
#include <sys/resource.h>

#include <QAbstractButton>
#include <QMessageBox>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <csignal>

#include "base/AppState.h"
#include "base/LDBReader.h"
#include "base/Messages.h"
#include "platform/File.h"
#include "platform/Paths.h"
#include "platform/UiHost.h"
#include "report/PrintTypeSel.h"
#include "report/Printer.h"
#include "tests/report/FakeCups.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Presses one key in each dialog that opens, and reads and closes the message boxes.
class Operator {
 public:
    explicit Operator(std::vector<int> keys = {}) : m_keys(std::move(keys)) {
        QObject::connect(&m_timer, &QTimer::timeout, [this] { Look(); });
        m_timer.start(1);
    }
    ~Operator() { EXPECT_EQ(m_pressed, m_keys.size()); }
    std::vector<std::string> messages;

 private:
    void Look() {
        if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
            messages.push_back(box->text().toStdString());
            box->buttons().at(0)->click();
        } else if (CWnd* dialog = UiHost::ModalWindow(); dialog && m_pressed < m_keys.size()) {
            dialog->Send(WMU_KEY, static_cast<WParam>(m_keys[m_pressed++]));
        }
    }

    std::vector<int> m_keys;
    size_t m_pressed = 0;
    QTimer m_timer;
};

constexpr int SaveKey = 11;

ReportTarget Ask(std::vector<int> keys) {
    const Operator hand(std::move(keys));
    return AskForReportTarget(nullptr);
}

// Two pages, and a picture that doesn't compress.
bool PrintSample(const ReportTarget& target) {
    QImage noise(100, 100, QImage::Format_RGB32);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(noise.bits()), noise.sizeInBytes() / 4);
    CPrinter printer(target);
    printer.AddText("text");
    printer.AddPageBreak(PrintLandscape);
    printer.AddPicture(noise, 50, 50, PrintLeft);
    return printer.Print();
}

std::vector<std::string> FailureOf(const ReportTarget& target) {
    const Operator eye;
    EXPECT_FALSE(PrintSample(target));
    EXPECT_EQ(QApplication::overrideCursor(), nullptr);
    return eye.messages;
}

// No file grows beyond 20 kB until the answer goes.
auto FillDisk() {
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit small{20000, old.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    return qScopeGuard([old] { setrlimit(RLIMIT_FSIZE, &old); });
}

TEST(Printing, TheChosenPrinterComesBeforeTheDefaultAndThatBeforeTheFirst) {
    ChooseReportPrinter("Chosen");
    const struct {
        QStringList queues;
        const char *systemDefault, *expected;
    } cases[] = {{{"A", "B", "Chosen"}, "B", "Chosen"}, {{"A", "B"}, "B", "B"}, {{"A", "B"}, "", "A"}, {{}, "", ""}};
    for (const auto& c : cases) {
        const FakeCups cups(c.queues, c.systemDefault);
        EXPECT_EQ(ReportPrinter().toStdString(), c.expected);
        EXPECT_EQ(AppState::Get().printerAvailable, !c.queues.isEmpty());
    }
}

TEST(Printing, TheQueueGetsPortraitSheetsTrueToScaleAndNoFileStays) {
    const FakeCups cups({"A", "B"}, "A");
    ChooseReportPrinter("B");
    const ReportTarget target = Ask({1});
    const Operator eye;
    ASSERT_TRUE(PrintSample(target)) << eye.messages.at(0);

    ASSERT_EQ(cups.Jobs().size(), 1u);
    const FakeCups::Job job = cups.Jobs()[0];
    EXPECT_EQ((QStringList{job.queue, job.title, job.media, job.scaling}),
              (QStringList{"B", ProductTitle(), "A4", "none"}));
    EXPECT_EQ(job.document.count("/MediaBox [0 0 595"), 2);
    EXPECT_TRUE(job.document.trimmed().endsWith("%%EOF"));
    EXPECT_FALSE(job.document.contains("DCTDecode")) << "a picture became a JPEG";
    EXPECT_TRUE(Paths::FindFiles(Paths::Known(KnownFolder::Work), "*").isEmpty());
}

TEST(Printing, EveryFailureIsToldOnceWithItsReason) {
    const std::string notPrinted = "The report can't be printed:";
    FakeCups cups({"Good", FakeCups::RefusingQueue}, FakeCups::RefusingQueue);
    EXPECT_THAT(FailureOf({ReportTarget::Printer}),
                ElementsAre(AllOf(HasSubstr(notPrinted), HasSubstr(FakeCups::Refusal))));

    ChooseReportPrinter("Good");
    const ReportTarget target = Ask({1});
    {
        const auto full = FillDisk();
        EXPECT_THAT(FailureOf(target), ElementsAre(HasSubstr(notPrinted)));
    }
    cups.Stop();
    EXPECT_THAT(FailureOf(target), ElementsAre(notPrinted + "\n\nThe print service (CUPS) is not running."));
    EXPECT_THAT(FailureOf({ReportTarget::Printer}), ElementsAre("There is no printer."));
    EXPECT_TRUE(cups.Jobs().empty());
}

TEST(Printing, AHeaderAloneIsNoReport) {
    const Operator eye;
    CPrinter printer({ReportTarget::Word, "C:\\a.docx"});
    printer.BeginTitle();
    printer.AddText("Title");
    EXPECT_FALSE(printer.Print());
    EXPECT_FALSE(Paths::FileExists("C:\\a.docx"));
    EXPECT_TRUE(eye.messages.empty());
}

TEST(Printing, AFailedExportNamesItsPathAndLeavesTheOlderReportWhole) {
    FileWriter older("C:\\a.docx");
    older.WriteBytes("older");
    ASSERT_TRUE(older.Commit());

    const auto full = FillDisk();
    const std::pair<const char*, const char*> cases[] = {{"C:\\a.docx", ""}, {"C:\\gone\\a.docx", "No such file"}};
    for (const auto& [path, reason] : cases)
        EXPECT_THAT(FailureOf({ReportTarget::Word, path}),
                    ElementsAre(AllOf(HasSubstr("The file can not be saved."), HasSubstr(path), HasSubstr(reason))));
    EXPECT_EQ(FileReader("C:\\a.docx").Size(), 5);
    EXPECT_EQ(Paths::FindFiles("C:\\", "*"), QStringList{"a.docx"});
}

TEST(ReportQuestion, WordFilesAreNumberedInTheFolderUsedLast) {
    const FakeCups none({});
    AppState::Get().reportsFolder = "C:\\Stick that is gone\\";
    const ReportTarget first = Ask({1, 2, SaveKey});  // without a printer its key is dead
    EXPECT_EQ(first.path.toStdString(), "C:\\KORVEL Vorl Qorn\\Reports\\DOC00001.docx");
    ASSERT_TRUE(PrintSample(first));
    EXPECT_EQ(Ask({2, SaveKey}).path.toStdString(), "C:\\KORVEL Vorl Qorn\\Reports\\DOC00002.docx");

    Paths::CreateFolder("C:\\Other");
    AppState::Get().reportsFolder = "C:\\Other\\";
    EXPECT_EQ(Ask({2, SaveKey}).path.toStdString(), "C:\\Other\\DOC00001.docx");
}

TEST(ReportQuestion, CancelAlwaysStops) {
    const FakeCups cups({"A"});
    EXPECT_FALSE(Ask({3}));
    EXPECT_FALSE(Ask({4, KeyCodeEnter, KeyCodeEscape}));
    EXPECT_FALSE(Ask({2, KeyCodeEscape}));
}

TEST(ReportQuestion, WhichReport) {
    const std::pair<int, CDLG_PPPrintSel::Choice> cases[] = {
        {1, CDLG_PPPrintSel::First}, {2, CDLG_PPPrintSel::Second}, {3, CDLG_PPPrintSel::None}};
    CDLG_PPPrintSel question(CDLG_PPPrintSel::GraphicsOrReport);
    for (const auto& [key, choice] : cases) {
        const Operator hand({key});
        EXPECT_EQ(question.DoModal(), key == 3 ? DialogCancel : DialogOk);
        EXPECT_EQ(question.GetChoice(), choice);
    }
}

}  // namespace
