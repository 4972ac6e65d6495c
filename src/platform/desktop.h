#pragma once

#include <QString>
#include <QStringList>

// Requests to the desktop. Without a session bus they do nothing and answer false.
namespace platform {
bool revealFiles(const QStringList &paths);
bool openWithDesktop(const QString &pathOrUrl);
bool notify(const QString &title, const QString &text);

// Keeps the computer awake while it lives.
class StayAwake {
public:
    explicit StayAwake(const QString &reason);
    ~StayAwake();
    StayAwake(const StayAwake &) = delete;

private:
    int m_file = -1;
};
}
