// Works modal dialogs while the test waits inside them: each step waits until the topmost dialog is ready for it.
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QTimer>
#include <deque>

#include "base/Messages.h"
#include "platform/Dialog.h"

struct Step {
    std::string name;
    std::function<bool(CDialog&)> isReady;
    std::function<void(CDialog&)> act = [](CDialog&) {};
};
using Steps = std::vector<Step>;

inline Steps operator+(Steps first, const Steps& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// A control of that dialog, or of a control in it, that takes input.
inline CWnd* FindByText(CWnd& window, const QString& text) {
    for (CWnd* child : window.GetChildren()) {
        if (!child->IsEnabledSelf()) continue;
        if (child->GetText() == text) return child;
        if (CWnd* inner = FindByText(*child, text)) return inner;
    }
    return nullptr;
}

inline Step See(const QString& text) {
    return {"see " + text.toStdString(), [=](CDialog& dialog) { return FindByText(dialog, text) != nullptr; }};
}
inline Step Tap(const QString& text) {
    return {"tap " + text.toStdString(), See(text).isReady, [=](CDialog& dialog) {
                CWnd* const control = FindByText(dialog, text);
                control->NotifyParent(ControlClicked);
            }};
}
inline Step Do(std::function<void(CDialog&)> act) {
    return {"do", [](CDialog&) { return true; }, std::move(act)};
}
inline Step Key(int key) {
    return Do([=](CDialog& dialog) { dialog.Send(WMU_KEY, WParam(key)); });
}

class Operator {
 public:
    explicit Operator(const Steps& steps) : m_steps(steps.begin(), steps.end()) {
        m_waiting.start();
        LookSoon();
    }
    ~Operator() { EXPECT_TRUE(m_steps.empty()) << "the dialog ended before: " << m_steps.front().name; }

 private:
    static constexpr int PatienceMs = 20000;

    // A timer doesn't fire while its handler runs a dialog: each look has one of its own.
    void LookSoon() {
        QTimer::singleShot(2, &m_context, [this] { Look(); });
    }
    void Look() {
        LookSoon();
        auto* const dialog = dynamic_cast<CDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        if (m_waiting.hasExpired(PatienceMs)) {
            ADD_FAILURE() << "waited in vain: " << (m_steps.empty() ? "the end" : m_steps.front().name);
            m_steps.clear();
            return dialog->EndDialog(DialogCancel);
        }
        if (m_steps.empty() || !m_steps.front().isReady(*dialog)) return;
        const Step step = m_steps.front();
        m_steps.pop_front();
        m_waiting.start();
        step.act(*dialog);
    }

    std::deque<Step> m_steps;
    QElapsedTimer m_waiting;
    QObject m_context;
};
