#include <QApplication>

#include "app/Application.h"
#include "app/Version.h"
#include "platform/Log.h"
#include "platform/UiHost.h"
#include "ui/FingerStyle.h"

int main(int argc, char** argv) {
    KeepFailures(QStringLiteral(KVORL_VERSION));
    UiHost::Prepare();
    QApplication application(argc, argv);
    QApplication::setApplicationVersion(QStringLiteral(KVORL_VERSION));
    QApplication::setQuitOnLastWindowClosed(false);  // the main dialog ends the program
    UiHost::Start(application);
    InstallFingerStyle();

    CKORVELVorlApp program;
    return program.Start() ? program.Run() : 1;
}
