#pragma once

#include <QString>
#include <QStringList>
#include <functional>

// Requests to the desktop. If it doesn't have such a service, these do nothing and return false.
namespace platform {
// It takes a moment to find out whether there is a program for this. If not, `failed` is called on the main
// thread. Functions with `failed` must be called on the main thread, too.
bool revealFiles(const QStringList &paths, const std::function<void()> &failed = {});
// Programs are never started, because files can come from anywhere. They are shown in the file manager
// instead.
bool openWithDesktop(const QString &pathOrUrl, std::function<void()> failed = {});
bool composeMail( // in people's usual mail program
    const QStringList &attachedFiles, const std::function<void()> &failed);
bool notify(const QString &title, const QString &text);

// Keeps the computer awake as long as it exists.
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
