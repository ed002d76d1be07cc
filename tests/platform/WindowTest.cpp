#include <gtest/gtest.h>

#include <QTest>

#include "platform/UiHost.h"
#include "platform/Window.h"

namespace {

// Writes down what happens to it, together with others that share the log.
class Recorder : public CWnd {
 public:
    explicit Recorder(QString name = "w", QStringList* log = nullptr) : m_name(std::move(name)), m_log(log) {}
    ~Recorder() override { DestroyWindow(); }
    std::function<void()> onPress, onDestroy;
    std::function<LResult(int, WParam, LParam)> onMessage;
    std::vector<QPoint> moves;
    std::vector<int> keys;
    int presses = 0, doubleClicks = 0, releases = 0;

 protected:
    void Note(const QString& what) {
        if (m_log) *m_log << m_name + " " + what;
    }
    void OnAttach() override { Note("attach"); }
    void OnSize(int w, int h) override { Note(QString("size %1x%2").arg(w).arg(h)); }
    void OnDestroy() override {
        Note("destroy");
        if (onDestroy) onDestroy();
    }
    void OnActivate(bool on) override { Note(on ? "active" : "inactive"); }
    void OnFocus(bool on) override { Note(on ? "focus" : "no focus"); }
    void OnLButtonDown(QPoint) override {
        ++presses;
        if (onPress) onPress();
    }
    void OnLButtonUp(QPoint) override { ++releases; }
    void OnLButtonDblClk(QPoint) override { ++doubleClicks; }
    void OnMouseMove(QPoint p, Qt::MouseButtons) override { moves.push_back(p); }
    bool OnKeyDown(int key) override {
        keys.push_back(key);
        return true;
    }
    LResult OnMessage(int n, WParam w, LParam l) override { return onMessage ? onMessage(n, w, l) : 0; }

 private:
    QString m_name;
    QStringList* m_log;
};

constexpr QRect screen(0, 0, 400, 300);

TEST(Window, KnowsItsSizeBeforeItIsShownAndHearsEachSizeOnce) {
    QStringList log;
    Recorder top("top"), child("child", &log);
    ASSERT_TRUE(top.Create("", WndTopLevel | WndFrameless, screen, nullptr));
    ASSERT_TRUE(child.Create("", WndVisible, QRect(10, 20, 100, 50), &top));
    EXPECT_EQ(log, QStringList({"child attach", "child size 100x50"}));
    log.clear();

    child.MoveWindow(QRect(0, 0, 60, 0));
    EXPECT_EQ(log, QStringList({"child size 60x0"}));
    top.ShowWindow(true);
    QTest::qWait(0);
    child.MoveWindow(QRect(5, 5, 80, 40));
    QTest::qWait(0);
    EXPECT_EQ(log, QStringList({"child size 60x0", "child size 80x40"}));

    child.SetClientMargins(QMargins(4, 24, 4, 4));
    EXPECT_EQ(log.last(), "child size 72x12");
    Recorder inner;
    inner.Create("", 0, QRect(1, 2, 5, 5), &child);
    EXPECT_EQ(inner.geometry().topLeft(), QPoint(5, 26));
    EXPECT_EQ(inner.RectInParent(), QRect(1, 2, 5, 5));
}

}  // namespace
