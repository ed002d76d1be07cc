#include "ui/FileMessages.h"

#include "base/AppState.h"
#include "base/LDBReader.h"
#include "platform/File.h"
#include "platform/Paths.h"
#include "ui/MessageBox.h"

void TellFileResult(CWnd* owner, const QString& path, FileResult result, Text unreadable) {
    if (result == FileResult::Unreadable && TellUnreachable(owner, path)) return;
    const std::pair<FileResult, Text> texts[] = {{FileResult::Unreadable, unreadable},
                                                 {FileResult::Metric, Text::FileIsMetric},
                                                 {FileResult::Inch, Text::FileIsImperial},
                                                 {FileResult::OtherProbe, Text::OtherProbeInFile}};
    for (const auto& [failure, text] : texts)
        if (failure == result) ShowMessage(owner, text, BoxIcon::Error);
}

bool TellUnreachable(CWnd* owner, const QString& path) {
    FileReader file(path);
    // The end: what was read before may still be in memory.
    if (file.Ok() && (file.Size() == 0 || (file.Seek(file.Size() - 1) && file.ReadBytes(1).size() == 1))) return false;
    ShowMessage(owner, Paths::FileName(path) + u'\n' + LangText(Text::FileUnreachable), BoxIcon::Error);
    return true;
}

void TellNotSaved(CWnd* owner, const QString& reason, Text text) {
    ShowMessage(owner, (LangText(text) + QStringLiteral("\n\n") + reason).trimmed(), BoxIcon::Error);
}

void TellNothingSaved(CWnd* owner, const QString& reason) {
    TellNotSaved(owner, AppState::Get().dataRoot + u'\n' + reason, Text::NothingCanBeSaved);
}

bool CheckSaved(CWnd* owner, const WriteResult& result, Text text) {
    if (!result) TellNotSaved(owner, result.Reason(), text);
    return result;
}
