#include "postproc/ReviewFiles.h"

#include "platform/Paths.h"
#include "ui/FileDialogEx.h"

QString ReviewFiles::Ask(CWnd& window, const Kind& kind, bool open) {
    const WindowHandle handle = window.Handle();
    const QString prefix = QStringLiteral("PP-") + kind.prefix;
    QString path = AskForFile(&window, {open, kind.extension, m_folder, {}, prefix, {}});
    if (path.isEmpty() || !handle.IsWindow()) return {};
    m_folder = Paths::FolderOf(path);
    return path;
}
