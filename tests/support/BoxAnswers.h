// Answers the message boxes that come while it lives, one after the other, and keeps what they said.
#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QTimer>

class BoxAnswers {
 public:
    explicit BoxAnswers(QStringList buttons) : m_buttons(std::move(buttons)) {
        m_timer.callOnTimeout([this] { Answer(); });
        m_timer.start(1);
    }
    ~BoxAnswers() { EXPECT_TRUE(m_buttons.isEmpty()) << "a message box didn't come"; }

    QStringList texts;

 private:
    void Answer() {
        QWidget* const box = QApplication::activeModalWidget();
        if (!box || !box->inherits("QDialog")) return;
        QString text;
        for (const QLabel* label : box->findChildren<QLabel*>()) text += label->text();
        texts << text;
        const QString wanted = m_buttons.isEmpty() ? QString() : m_buttons.takeFirst();
        for (QAbstractButton* button : box->findChildren<QAbstractButton*>())
            if (button->text() == wanted) return button->click();
        ADD_FAILURE() << "no answer for: " << text.toStdString();
        box->close();
    }

    QStringList m_buttons;
    QTimer m_timer;
};
