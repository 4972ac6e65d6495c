/*
 * Copies one file in the background, so that the target name appears only once the copy is
 * complete. copyFileAtPath() starts a thread that writes to a hidden name beside the target. Then
 * finish() runs on the main thread, where giveName() moves the copy to its real name. The delegate
 * is called only on success: a failure is shown to people, and a cancelled copy is given up
 * without a message.
 */
#include "organize/copying/copyfileasync.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/text/common.texts.h"
#include "organize/copying/copying.texts.h"
#include "organize/copying/copyprogress.h"

TavCopyFileAsync::TavCopyFileAsync(quint32 targetFolderID, Delegate didFinishCopy)
    : m_targetFolderID(targetFolderID)
    , m_delegate(std::move(didFinishCopy))
{
}

TavCopyFileAsync::~TavCopyFileAsync() = default;

void TavCopyFileAsync::copyFileAtPath(
    const QString &source, const QString &target, const QString &prompt, MakeRoom makeRoom)
{
    m_sourcePath = source;
    m_targetPath = target;
    m_makeRoom = std::move(makeRoom);
    const QByteArray from = fileSystemPath(feRealPath(source)), to = fileSystemPath(target);
    if (to.isNull())
        return tellFailure(Result::NoPath);
    if (platform::isCopyOntoItself(from, to))
        return m_delegate(*this);

    const QByteArray &hidden = m_unfinished.emplace(platform::hiddenNameBeside(to)).path();
    // Keeps this object alive until finish(), even if the caller lets go of it. It must already
    // belong to a std::shared_ptr, or shared_from_this() throws.
    m_self = shared_from_this();
    m_progress = std::make_unique<CopyProgress>();
    m_progress->open(prompt, Text::ImportingCopy, Text::Cancel);
    m_progress->setRest(feGetFileSize(fileNameText(from)), 0);
    Notifications::center().observe(Notify::Quitting, &m_observer, [this] {
        // The thread has to end before the hidden copy is removed, or it could still be writing to
        // it.
        m_progress->cancel();
        if (m_thread.joinable())
            m_thread.join();
        removeHiddenCopy();
    });
    m_thread = std::jthread([this, from, hidden] {
        const platform::CopyOptions options = {
            .rights = platform::CopyOptions::Rights::AsNew, .flushes = true};
        const int result = desktopResult(platform::copyItem(from, hidden, options, *m_progress));
        RunLoop::onMain([this, result] { finish(result); }, false);
    });
}

void TavCopyFileAsync::finish(Result copied)
{
    // This may be the last reference, so it is held until the end of the function.
    const auto self = std::move(m_self);
    Notifications::center().remove(&m_observer);
    // Must be read before the progress is destroyed.
    const bool isCancelled = m_progress->isCancelled();
    m_progress.reset();
    if (isCancelled)
        return removeHiddenCopy();
    const Result error = copied ? copied : giveName();
    if (!error)
        return m_delegate(*this);
    removeHiddenCopy();
    tellFailure(error);
}

void TavCopyFileAsync::tellFailure(Result error) const
{
    TavForceLog(formatText("copy file  %@  failed with %@", {m_sourcePath, resultText(error)}));
    displayMessageAndInformation(Text::OneFileNotCopied(), m_sourcePath + '\n' + resultText(error));
}

Result TavCopyFileAsync::giveName()
{
    // Room is made only after the copying has succeeded, so a failed copy leaves an existing file
    // in place.
    if (m_makeRoom && feFileExists(m_targetPath)) {
        if (const Result error = m_makeRoom(m_targetPath))
            return error;
    }
    return feMoveItem(fileNameText(m_unfinished->path()), m_targetPath);
}

void TavCopyFileAsync::removeHiddenCopy()
{
    m_unfinished->giveUp();
}
