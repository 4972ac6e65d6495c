#pragma once

#include <QString>
#include <QStringList>
#include <functional>

// Requests to the desktop. Where it has no such service they do nothing and answer false.
namespace platform {
// Whether there is a program for this shows only later: `failed` is then called in the main thread, which is
// also the one to pass it.
bool revealFiles(const QStringList &paths, const std::function<void()> &failed = {});
// A program is shown in the file manager, and never started: files come from anywhere.
bool openWithDesktop(const QString &pathOrUrl, std::function<void()> failed = {});
bool composeMail(const QStringList &attachedFiles); // in the mail program that people use
bool notify(const QString &title, const QString &text);

// Keeps the computer awake while it lives.
class StayAwake {
public:
    explicit StayAwake(const QString &reason);
    ~StayAwake();
    StayAwake(const StayAwake &) = delete;
    bool works() const { return m_file >= 0; }

private:
    int m_file = -1;
};
}
