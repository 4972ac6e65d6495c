#pragma once

#include "core/base/results.h"
#include "platform/unfinished.h"

#include <QObject>
#include <functional>
#include <memory>
#include <optional>
#include <thread>

class CopyProgress;

// Brings one file into the database beside people's other work. The copy is a new file there, with the rights
// that any other gets. Made with std::make_shared, it keeps itself alive until it has ended. Main thread.
class TavCopyFileAsync : public std::enable_shared_from_this<TavCopyFileAsync> {
public:
    using Delegate = std::function<void(const TavCopyFileAsync &)>;
    using MakeRoom = std::function<Result(const QString &target)>;

    // `didFinishCopy` is not called when people cancelled, nor after a failure, of which they are told.
    TavCopyFileAsync(quint32 targetFolderID, Delegate didFinishCopy);
    ~TavCopyFileAsync();

    // A file at the target stays, and the copy fails, unless `makeRoom` takes it away once the copy is whole.
    void copyFileAtPath(
        const QString &source, const QString &target, const QString &prompt, MakeRoom makeRoom = {});

    quint32 targetFolderID() const { return m_targetFolderID; }
    const QString &sourcePath() const { return m_sourcePath; }
    const QString &targetPath() const { return m_targetPath; }

private:
    void finish(Result copied);
    Result giveName();
    void removeHiddenCopy();

    const quint32 m_targetFolderID;
    const Delegate m_delegate;
    MakeRoom m_makeRoom;
    QString m_sourcePath, m_targetPath;
    std::optional<platform::UnfinishedFile> m_unfinished;
    std::unique_ptr<CopyProgress> m_progress;
    std::shared_ptr<TavCopyFileAsync> m_self;
    std::jthread m_thread;
    QObject m_observer;
};
