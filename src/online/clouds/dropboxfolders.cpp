#include "online/clouds/dropboxfolders.h"

#include "core/base/log.h"
#include "online/clouds/dropbox.texts.h"
#include "online/clouds/dropboxclient.h"

#include <QJsonArray>

DropboxFolder::Entry DropboxFolder::Entry::of(const QJsonObject &values)
{
    Entry entry;
    const QString kind = values[".tag"].toString();
    entry.isFolder = kind == "folder";
    if (kind != "file" && !entry.isFolder)
        return {}; // deleted, or of a kind that we don't know
    entry.name = values["path_display"].toString().section('/', -1);
    entry.id = values["id"].toString();
    entry.size = quint64(std::max<qint64>(0, values["size"].toInteger()));
    const QDateTime modified = QDateTime::fromString(values["server_modified"].toString(), Qt::ISODate);
    entry.modified = modified.isValid() ? convDarwinTimeToTamblorTime(modified.toSecsSinceEpoch()) : 0;
    return entry;
}

// Returns the last page. Entries that change meanwhile are listed again, and the last version counts.
static DropboxReply readPages(DropboxClient &client, DropboxFolder &folder)
{
    QHash<QString, size_t> known;
    const QString path = folder.names.isEmpty() ? QString() : '/' + folder.names.join('/');
    DropboxReply page = client.call("files/list_folder", {{"path", path}});
    while (page.outcome.isDone()) {
        for (const QJsonValue &value : page.values["entries"].toArray()) {
            const QString name = value["path_display"].toString().toLower();
            const DropboxFolder::Entry entry = DropboxFolder::Entry::of(value.toObject());
            if (const auto place = known.constFind(name); place != known.cend()) {
                folder.entries[*place] = entry;
            } else {
                known.insert(name, folder.entries.size());
                folder.entries.push_back(entry);
            }
        }
        if (!page.values["has_more"].toBool())
            break;
        page = client.call("files/list_folder/continue", {{"cursor", page.values["cursor"]}});
    }
    return page;
}

static void read(DropboxClient &client, DropboxFolder &folder)
{
    constexpr int mostAttempts = 3;
    DropboxReply last;
    // The cursor became invalid.
    for (int attempt = 1; attempt == 1 || last.refusal.startsWith("reset/"); ++attempt) {
        folder.entries.clear();
        last = readPages(client, folder);
        if (attempt == mostAttempts)
            break;
    }
    const auto isRefused = [&](const char *why) {
        // For the top folder, every error is fatal.
        return !folder.names.isEmpty() && last.refusal.startsWith(why);
    };
    folder.isLocked = isRefused("path/locked/") || isRefused("path/restricted_content/");
    if (folder.isLocked)
        return TavForceLog(folder.names.join('/') + ": " + last.refusal);
    folder.outcome = last.outcome;
    if (isRefused("path/not_found/")) { // it was just deleted, renamed or moved, perhaps into a listed folder
        folder.outcome = CloudOutcome::failed(Text::DropboxIsChanging(folder.names.join('/')));
        folder.outcome.wasOvertaken = true;
    }
}

DropboxFolders::DropboxFolders(Progress &progress, int link)
    : m_stop(progress)
    , m_link(link)
{
    constexpr int requestsAtOnce = 8;
    for (int i = 0; i < requestsAtOnce; ++i)
        m_threads.emplace_back([this] { work(); });
}

DropboxFolders::~DropboxFolders()
{
    {
        const std::lock_guard lock(m_mutex);
        m_stop.cancel();
    }
    m_changed.notify_all();
    for (std::thread &thread : m_threads)
        thread.join();
}

void DropboxFolders::add(const QStringList &names, quint32 id)
{
    auto task = std::make_shared<Task>();
    task->folder.names = names;
    task->folder.id = id;
    {
        const std::lock_guard lock(m_mutex);
        m_tasks.push_back(std::move(task));
    }
    m_changed.notify_all();
}

std::shared_ptr<DropboxFolders::Task> DropboxFolders::nextToRead()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_stop.isEnding || m_begun < m_tasks.size(); });
    return m_stop.isEnding ? nullptr : m_tasks[m_begun++];
}

void DropboxFolders::work()
{
    DropboxClient client(m_stop, m_link);
    while (const std::shared_ptr<Task> task = nextToRead()) {
        read(client, task->folder);
        {
            const std::lock_guard lock(m_mutex);
            task->isDone = true;
        }
        m_changed.notify_all();
    }
}

std::optional<DropboxFolder> DropboxFolders::next()
{
    std::unique_lock lock(m_mutex);
    if (m_tasks.empty())
        return {};
    const std::shared_ptr<Task> first = m_tasks.front();
    m_changed.wait(lock, [&] { return first->isDone; });
    m_tasks.pop_front();
    --m_begun;
    return std::move(first->folder);
}
