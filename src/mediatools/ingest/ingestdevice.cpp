/*
 * Brings events from a device's threads to the listener on the main thread, and keeps the state
 * that all kinds of devices share. open() starts a session and has the device list its files, and
 * later requests are dropped unless a session is open. close() ends the session, which also
 * silences threads that still hold it. A mutex guards the identity and the unread paths.
 */
#include "mediatools/ingest/ingestdevice.h"

#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/text/countedtext.h"
#include "mediatools/ingest/ingest.texts.h"
#include "platform/files/files.h"

void IngestSession::tell(std::function<void(IngestListener &)> event, Telling telling)
{
    // The listener is looked up when the event runs, on the same thread as end(), so no event can
    // reach it after that. `self` keeps the session alive until then.
    const auto call = [self = shared_from_this(), event = std::move(event)] {
        if (IngestListener *const listener = self->m_listener)
            event(*listener);
    };
    RunLoop::onMain(call, telling == Telling::Waits);
}

void IngestSession::tellOfDeletion(const QList<quint32> &removed, qsizetype wanted)
{
    tell([removed, left = int(wanted - removed.size())](IngestListener &listener) {
        if (!removed.isEmpty())
            listener.filesRemoved(removed);
        if (left)
            listener.deviceHasTrouble(CountedText{Text::OneFileNotDeleted, Text::FilesNotDeleted}(left));
    });
}

QString IngestDevice::identity() const
{
    {
        const std::lock_guard lock(m_mutex);
        if (!m_identity.isEmpty())
            return m_identity;
    }
    // The mutex must be free here. This call can wait for the listing, whose threads may need the
    // mutex in noteUnread().
    const QString found = findIdentity();
    const std::lock_guard lock(m_mutex);
    return m_identity = found;
}

bool IngestDevice::isOriginal(const IngestFile &file, const QString &path) const
{
    platform::FileId original, there;
    return !folder().isNull()
        && platform::fileId(fileSystemPath(folder()) + '/' + file.path, &original, true) == 0
        && platform::fileId(fileSystemPath(path), &there, true) == 0 && there.sameFile(original);
}

QStringList IngestDevice::unread() const
{
    const std::lock_guard lock(m_mutex);
    return m_unread;
}

void IngestDevice::noteUnread(const IngestSession &session, const QByteArray &path)
{
    const std::lock_guard lock(m_mutex);
    // open() ends the old session before it clears the list, so a late thread either adds its path
    // before the clearing or finds its session closed.
    if (session.isOpen())
        m_unread << (path.isEmpty() ? name() : fileNameText(path));
}

void IngestDevice::open(IngestListener *listener)
{
    close();
    {
        const std::lock_guard lock(m_mutex);
        m_unread.clear();
    }
    m_session = std::make_shared<IngestSession>(listener);
    list(m_session);
}

void IngestDevice::close()
{
    if (!m_session)
        return;
    m_session->end();
    m_session.reset();
    letGo();
}

void IngestDevice::wantThumbnail(const IngestFile &file)
{
    if (m_session)
        makeThumbnail(m_session, file);
}

void IngestDevice::deleteFiles(const QList<IngestFile> &files)
{
    if (m_session)
        remove(m_session, files);
}

void IngestDevice::eject()
{
    if (m_session)
        goAway(m_session);
}
