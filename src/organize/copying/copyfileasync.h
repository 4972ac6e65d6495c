#pragma once

#include "core/base/results.h"
#include "platform/files/unfinished.h"

#include <QObject>
#include <functional>
#include <memory>
#include <optional>
#include <thread>

class CopyProgress;

// Copies one file into the database in the background. The copy gets the permissions of a new file. Create
// this with std::make_shared; it keeps itself alive until it is done. Use it on the main thread.
class TavCopyFileAsync : public std::enable_shared_from_this<TavCopyFileAsync> {
public:
    using Delegate = std::function<void(const TavCopyFileAsync &)>;
    using MakeRoom = std::function<Result(const QString &target)>;

    // `didFinishCopy` isn't called if people cancel or the copy fails. Errors are shown to people.
    TavCopyFileAsync(quint32 targetFolderID, Delegate didFinishCopy);
    ~TavCopyFileAsync();

    // If the target exists, the copy fails, unless `makeRoom` removes the existing file. `makeRoom` is called
    // after the new copy is complete.
    void copyFileAtPath(
        const QString &source, const QString &target, const QString &prompt, MakeRoom makeRoom = {});

    quint32 targetFolderID() const { return m_targetFolderID; }
    const QString &sourcePath() const { return m_sourcePath; }
    const QString &targetPath() const { return m_targetPath; }

private:
    void finish(Result copied);
    Result giveName();
    void tellFailure(Result error) const;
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
