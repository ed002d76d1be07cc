#include "tofd/TofdDialog.h"

#include "base/LDBReader.h"
#include "base/MessageBox.h"
#include "platform/File.h"
#include "platform/WaitCursor.h"
#include "tofd/TOFDPPDlg.h"
#include "ui/GrayDlg.h"

void RunTofdAnalysis(CWnd* parent, TofdTask& task) {
    std::optional<CTOFDPPDlg> dialog;
    {
        const WaitCursor wait;
        FileReader file(task.file);
        TofdData data;
        if (ReadTofdFile(file, data, task.state)) {
            data.part = task.part;
            dialog.emplace(task, std::move(data));
        }
    }
    if (!dialog) {
        ShowMessage(parent, Text::DataDamaged, BoxIcon::Warning);
        return;
    }
    DoModalOverGrayScreen(parent, *dialog);
    task.state = dialog->GetView().GetState();
}
