#include "base/FileResult.h"

#include "base/LDBReader.h"
#include "base/MessageBox.h"

void TellFileResult(CWnd* owner, FileResult result, Text unreadable) {
    const std::pair<FileResult, Text> texts[] = {{FileResult::Unreadable, unreadable},
                                                 {FileResult::Metric, Text::FileIsMetric},
                                                 {FileResult::Inch, Text::FileIsImperial},
                                                 {FileResult::OtherProbe, Text::OtherProbeInFile}};
    for (const auto& [failure, text] : texts)
        if (failure == result) ShowMessage(owner, text, BoxIcon::Error);
}

void TellNotSaved(CWnd* owner, const QString& reason, Text text) {
    ShowMessage(owner, (LangText(text) + QStringLiteral("\n\n") + reason).trimmed(), BoxIcon::Error);
}

bool CheckSaved(CWnd* owner, const WriteResult& result, Text text) {
    if (!result) TellNotSaved(owner, result.Reason(), text);
    return result;
}
