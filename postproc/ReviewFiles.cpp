#include "postproc/ReviewFiles.h"

#include "base/FileTag.h"
#include "platform/Paths.h"
#include "ui/FileDialogEx.h"

QString ReviewFiles::Ask(CWnd& window, const Kind& kind, bool open) {
    const WindowHandle handle = window.Handle();
    const QString prefix = open ? QString() : QStringLiteral("PP-") + kind.prefix;
    const QString name = open ? QString() : Paths::FileName(MakeNumberedFileName(m_folder, prefix, kind.extension));
    QString path = AskForFile(&window, {open, kind.extension, kind.filter, m_folder, name, prefix, {}});
    if (path.isEmpty() || !handle.IsWindow()) return {};
    m_folder = Paths::FolderOf(path);
    return path;
}
