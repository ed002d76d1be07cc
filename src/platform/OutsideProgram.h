// Starting another program, and leaving a text where it can read it. The hand-over to the office program uses both.
#pragma once

#include <QByteArray>
#include <QStringList>

// Not waited for, and without a shell. Program and folder in the program's own form of paths.
bool StartProgram(const QString& program, const QStringList& arguments, const QString& folder);

// Named shared memory that programs of the same user can read while the object lives: UTF-16 with a closing 0.
class SharedText {
 public:
    SharedText() = default;
    ~SharedText() { Withdraw(); }
    SharedText(const SharedText&) = delete;
    SharedText& operator=(const SharedText&) = delete;

    bool Publish(const QString& name, const QString& text);  // in place of what it has published before

 private:
    void Withdraw();

    QByteArray m_name;  // empty: nothing is published
};
