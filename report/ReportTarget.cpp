#include "report/ReportTarget.h"

#include "base/AppState.h"
#include "base/LDBReader.h"
#include "platform/Paths.h"
#include "platform/PrintQueue.h"
#include "platform/Registry.h"
#include "report/PrintTypeSel.h"
#include "ui/FileDialogEx.h"
#include "ui/GrayDlg.h"

namespace {

const QString PrinterValue = QStringLiteral("Printer");
const QString WordExtension = QStringLiteral("docx");
const QString WordPrefix = QStringLiteral("DOC");

// The folder used last may have been on a stick that is gone.
QString StartFolder() {
    const AppState& state = AppState::Get();
    if (Paths::FolderExists(state.reportsFolder)) return state.reportsFolder;
    const QString standard = Paths::Join(state.dataRoot, QStringLiteral("Reports"));
    return Paths::CreateFolder(standard) ? standard : state.dataRoot;
}

}  // namespace

ReportTarget AskForReportTarget(CWnd* parent) {
    const QString printer = ReportPrinter();
    CDLG_PrintTypeSel question(parent);
    if (DoModalOverGrayScreen(parent, question) != DialogOk) return {};
    if (question.GetChoice() == CDLG_PrintTypeSel::Word) return AskForWordFile(parent);
    return {.kind = ReportTarget::Printer, .printer = printer};
}

ReportTarget AskForWordFile(CWnd* parent) {
    FileQuestion question;
    question.open = false;
    question.extension = WordExtension;
    question.filter = QStringLiteral("Microsoft Word® Document (*.%1)|*.%1||").arg(WordExtension);
    question.folder = StartFolder();
    question.prefix = WordPrefix;
    const QString path = AskForFile(parent, question);
    if (path.isEmpty()) return {};
    AppState::Get().reportsFolder = Paths::FolderOf(path) + u'\\';
    return {ReportTarget::Word, path};
}

QString ReportPrinter() {
    const PrintQueues queues = ListPrintQueues();
    AppState::Get().printerAvailable = !queues.names.isEmpty();
    for (const QString& name : {Registry::Create(AppRegistryKey).Text(PrinterValue), queues.systemDefault})
        if (queues.names.contains(name)) return name;
    return queues.names.value(0);
}

void ChooseReportPrinter(const QString& name) {
    Registry::Create(AppRegistryKey).WriteText(PrinterValue, name);
}
