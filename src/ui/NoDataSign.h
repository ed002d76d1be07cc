// The sign at the top of the screen that warns of a picture which looks live but is old. It lies above every window and
// takes neither input nor focus. The main window owns one and switches it as the instrument session tells.
#pragma once

#include <QTimer>
#include <QWidget>

// No CWnd: it has no part in activation, ownership or modal runs.
class NoDataSign : public QWidget {
 public:
    NoDataSign();
    void Show(bool show);

 protected:
    void paintEvent(QPaintEvent* event) override;

 private:
    QTimer m_stayOnTop;
};
