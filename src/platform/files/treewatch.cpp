/*
 * Keeps one inotify watch per folder of a tree and turns the kernel's events into paths. The
 * constructor registers the existing folders, and takeChanges() later hands the queued events to
 * take() in order. Both sides share m_folders, which maps watch numbers to paths. take() updates
 * it while reading, so each event is resolved with the folders as the earlier events left them.
 */
#include "platform/files/treewatch.h"

#include "platform/files/files.h"

#include <poll.h>
#include <sys/inotify.h>
#include <unistd.h>

namespace platform {

TreeWatch::TreeWatch(const QByteArray &folder)
    : m_top(folder)
    , m_events(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
{
    watch(m_top, nullptr);
}

TreeWatch::~TreeWatch()
{
    if (m_events >= 0)
        ::close(m_events);
}

// Also reports what is already in a new folder, because nothing was watching it when these files were
// created.
void TreeWatch::watch(const QByteArray &folder, std::vector<TreeChange> *created)
{
    constexpr quint32 wanted = IN_CREATE | IN_DELETE | IN_MOVE | IN_MODIFY | IN_DELETE_SELF | IN_MOVE_SELF;
    const quint32 links = folder == m_top ? 0 : IN_DONT_FOLLOW;
    const int watched = ::inotify_add_watch(m_events, folder.constData(), wanted | IN_ONLYDIR | links);
    if (watched < 0)
        return;
    // Watching starts before listing, so a file created in between may be reported twice but isn't
    // missed. A folder that is already watched keeps its number, and this replaces its path.
    m_folders.insert(watched, folder);
    std::vector<FolderItem> items;
    listFolder(folder, &items);
    for (const FolderItem &item : items) {
        if (created)
            created->push_back({folder + '/' + item.name, TreeChange::Created});
        if (item.file.isFolder())
            watch(folder + '/' + item.name, created);
    }
}

void TreeWatch::forget(const QByteArray &folder)
{
    m_folders.removeIf([&](const auto &watched) {
        // The slash matters: forgetting "/a/b" must keep "/a/bc".
        const bool isInside = watched.value() == folder || watched.value().startsWith(folder + '/');
        if (isInside)
            ::inotify_rm_watch(m_events, watched.key());
        return isInside;
    });
}

void TreeWatch::wait(int milliseconds) const
{
    pollfd events{m_events, POLLIN, 0};
    ::poll(&events, 1, milliseconds);
}

void TreeWatch::take(int watched, quint32 what, const QByteArray &name, std::vector<TreeChange> &changes)
{
    if (what & IN_Q_OVERFLOW) {
        changes.push_back({m_top, TreeChange::Modified});
        return watch(m_top, nullptr);
    }
    // IN_IGNORED is the last event of a watch. Events still queued for a forgotten folder find no
    // path here and are dropped below.
    const QByteArray folder = what & IN_IGNORED ? m_folders.take(watched) : m_folders.value(watched);
    if (folder == m_top && what & (IN_DELETE_SELF | IN_MOVE_SELF)) {
        changes.push_back({m_top, what & IN_DELETE_SELF ? TreeChange::Deleted : TreeChange::Renamed});
        return forget(m_top);
    }
    if (folder.isNull() || name.isEmpty())
        return;
    const QByteArray path = folder + '/' + name;
    changes.push_back({path,
        what & IN_CREATE       ? TreeChange::Created
            : what & IN_DELETE ? TreeChange::Deleted
            : what & IN_MOVE   ? TreeChange::Renamed
                               : TreeChange::Modified});
    // A watch follows its folder when that is moved, so it would go on reporting the old path.
    if (what & IN_ISDIR && what & IN_MOVED_FROM)
        forget(path);
    if (what & IN_ISDIR && what & (IN_CREATE | IN_MOVED_TO))
        watch(path, what & IN_CREATE ? &changes : nullptr);
}

std::vector<TreeChange> TreeWatch::takeChanges()
{
    std::vector<TreeChange> changes;
    alignas(inotify_event) char buffer[32 << 10];
    for (ssize_t size; (size = ::read(m_events, buffer, sizeof buffer)) > 0;) {
        for (const char *at = buffer; at < buffer + size;) {
            const auto *event = reinterpret_cast<const inotify_event *>(at);
            const char *name = at + sizeof(inotify_event);
            // The length includes padding zeros: "a.txt" can take 16 bytes. The name ends at the
            // first zero, but the next event starts after all of them.
            take(event->wd, event->mask, event->len ? QByteArray(name) : QByteArray(), changes);
            at = name + event->len;
        }
    }
    return changes;
}
}
