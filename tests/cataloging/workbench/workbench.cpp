/*
 * Gives tests a folder that acts as a mounted volume, a database, and ways to run cataloging on
 * them and read the result back. The constructor installs this object as the file layer, so open
 * and pwrite can make chosen files fail while a run works. Runs start through caPBCatalog or
 * caDoUpdate, their outcomes arrive as notifications in m_outcomes, and waitForEnd takes them out
 * in order. The free functions load the stored catalog and find items by the paths that pathsOf
 * builds.
 */
#include "workbench.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemedits.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/request/databasesettings.h"
#include "cataloging/request/questions.h"
#include "cataloging/volumes/mountcache.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/multiprogress.h"
#include "core/preferences/preferences.h"
#include "platform/files/attributes.h"
#include "support/pictures.h"
#include "support/quietsettings.h"
#include "support/savedsettings.h"

#include <QDirIterator>
#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

Workbench::Workbench()
{
    // A range-based for over a QMap yields only the values, hence the std::map. Setting them
    // through prefer lets the destructor reset them too.
    for (const auto &[key, value] : quietSettings().toStdMap()) {
        if (key != Prefs::noDeviceIDFile.key()) // tests may write a disk ID to these volumes
            prefer(key, value);
    }
    volumes.makeFolder("disk");
    mount();
    database.open();
    platform::setFileLayer(this);
    // Reads the member when an alert comes, so a test can change the answer between two alerts.
    m_answers.emplace([this](const Alert &alert) {
        alerts.append(alert);
        return answer;
    });
    Notifications::center().observe(Notify::CatalogingDone, &m_observer,
        [this](const CatalogingOutcome &outcome) { m_outcomes.append(outcome); });
}

Workbench::~Workbench()
{
    // Runs call open and pwrite of this object on their own threads, so they are canceled and
    // waiting events handled before the file layer is taken away.
    caCancelAllRuns();
    RunLoop::runFor(0);
    platform::setFileLayer(nullptr);
    dbSettingsLoadSettings(path("nowhere"));
    soMountOrUnmountHappened();
    // No earlier values were kept, so these keys get an empty value, whatever they had before the
    // test.
    for (const QString &key : m_preferences)
        VXPrefsManager::singleton().setValue({}, key);
}

QString Workbench::path(const QString &inside) const
{
    // The top folder comes without a slash at its end; open counts on that when it cuts the
    // volume's path from a name.
    return inside.isEmpty() ? volumes.path("disk") : volumes.path("disk") + '/' + inside;
}

void Workbench::mount(const QByteArray &moreFacts) const
{
    volumes.write(R"([{"mountPath": "DIR/disk", "name": "Disk", "fileSystem": "ext4", "totalBytes": 5000000,
        "freeBytes": 1000000, "birth": 1500000030)"
        + moreFacts + "}]");
}

void Workbench::write(const QString &inside, const QByteArray &content) const
{
    // Drops what follows the last slash: "a/b.txt" makes the folder "a", and "a/b/" makes "a/b".
    QDir().mkpath(path(inside).section('/', 0, -2));
    if (inside.endsWith('/'))
        return;
    writeFile(path(inside), content);
    // Comes after the content, because writing sets the date to now.
    setModified(inside, 1'600'000'000);
}

void Workbench::writePhoto(const QString &inside, int width) const
{
    write(inside, savedAs(quarteredPicture(width, 48), "jpg"));
}

void Workbench::move(const QString &from, const QString &to) const
{
    QDir().mkpath(path(to).section('/', 0, -2));
    // Fails the test if the new name is already taken. A rename keeps the modification date.
    ASSERT_TRUE(QDir().rename(path(from), path(to)));
}

void Workbench::writeAlike(const QStringList &files) const
{
    for (const QString &file : files) {
        write(file, "the same");
        // Nanoseconds here, seconds in setModified: both dates are the same moment.
        ASSERT_EQ(platform::storeCreationDate(path(file).toUtf8(), 1'600'000'000'000'000'000), 0);
    }
}

void Workbench::setModified(const QString &inside, qint64 unixTime) const
{
    const timespec times[] = {{unixTime, 0}, {unixTime, 0}};
    ASSERT_EQ(::utimensat(AT_FDCWD, path(inside).toUtf8(), times, 0), 0);
}

void Workbench::prefer(const QString &key, const QVariant &value)
{
    m_preferences.append(key);
    VXPrefsManager::singleton().setValue(value, key);
}

catSettingsBlock Workbench::request(const QString &inside) const
{
    catSettingsBlock request;
    request.sourcePath = path(inside);
    setupCatalogingPrefs(request);
    request.duplicateMode = DuplicateMode::MakeNew;
    return request;
}

CatalogingOutcome Workbench::waitForEnd()
{
    // The outcome is delivered through the run loop, so it has to turn here. If no run is left and
    // nothing came, the test fails instead of hanging. Later outcomes stay in the list for the
    // next call.
    while (m_outcomes.isEmpty() && catalogingProcessCount() > 0)
        RunLoop::runFor(0.002);
    if (!m_outcomes.isEmpty())
        return m_outcomes.takeFirst();
    ADD_FAILURE() << "no run has ended";
    return {{}, Result::Failed};
}

CatalogingOutcome Workbench::run(catSettingsBlock request)
{
    const int result = caPBCatalog(request);
    // An error here means that no run was started, so there is no outcome to wait for.
    return result ? CatalogingOutcome{{}, result} : waitForEnd();
}

CatalogRef Workbench::catalog(const catSettingsBlock &request)
{
    const CatalogingOutcome outcome = run(request);
    // The ASSERT macros of GoogleTest only work in functions that return nothing; an exception
    // fails the test as well.
    if (outcome.result)
        throw std::runtime_error("cataloging failed with " + std::to_string(outcome.result));
    return CatalogList::singleton().find(outcome.catalog);
}

CatalogingOutcome Workbench::update(const CatalogRef &catalog, bool unattended)
{
    const int result = caDoUpdate(catalog->id(), unattended, false);
    return result ? CatalogingOutcome{{}, result} : waitForEnd();
}

void Workbench::beforeFolder(std::function<int(const QString &)> hook)
{
    const std::lock_guard lock(m_hookMutex);
    m_hook = std::move(hook);
}

int Workbench::open(const char *opened, int flags, mode_t mode)
{
    const QString name = QString::fromUtf8(opened);
    if (flags & O_DIRECTORY && flags & O_NOFOLLOW && name.startsWith(path())) {
        // Held during the hook, which therefore must not call beforeFolder itself. For the volume
        // "/t/disk", opening "/t/disk/a/b" passes "a/b" to the hook, and the top folder passes an
        // empty string.
        const std::lock_guard lock(m_hookMutex);
        if (const int error = m_hook ? m_hook(name.mid(path().size() + 1)) : 0) {
            errno = error;
            return -1;
        }
    }
    if (photoError && name.startsWith(path()) && name.endsWith(".jpg")) {
        errno = photoError;
        return -1;
    }
    return FileLayer::open(opened, flags, mode);
}

ssize_t Workbench::pwrite(int file, const void *data, size_t length, off_t offset)
{
    // On Linux only the main thread has the ID of the process, so writes of the test itself don't
    // use up roomlessWrites. If two threads both see 1 there, only one of them gets 1 from the
    // decrement and fails.
    const bool isOfRun = ::gettid() != ::getpid();
    const bool fails =
        !isOfSettings(file) && (isFull || (isOfRun && roomlessWrites > 0 && roomlessWrites-- > 0));
    errno = ENOSPC;
    return fails ? -1 : FileLayer::pwrite(file, data, length, offset);
}

static ItemData dataOf(const CatalogRef &catalog)
{
    ItemData data;
    EXPECT_EQ(catalog->load(&data), 0);
    return data;
}

QStringList pathsOf(const CatalogRef &catalog)
{
    const ItemData data = dataOf(catalog);
    QHash<quint32, QString> known;
    QStringList paths;
    for (quint64 index = 0; index < data.count(); ++index) {
        const ItemRecord &item = *data.recordAt(index);
        // Parents must come before their children, because a path is made from the parent's
        // finished path: "a/" and "b.txt" give "a/b.txt". For parent 0, the lookup gives an empty
        // string.
        EXPECT_TRUE(item.parent == 0 || known.contains(item.parent));
        paths << known.value(item.parent) + QString::fromUtf8(itemName(data, item.id))
                + (item.isFolder() ? "/" : "");
        known.insert(item.id, paths.last());
    }
    return paths;
}

ItemRecord recordAt(const CatalogRef &catalog, const QString &path)
{
    // pathsOf adds one path per record, so a place in its list is also the index of the record.
    // Folders need their "/" at the end.
    const qsizetype index = pathsOf(catalog).indexOf(path);
    EXPECT_GE(index, 0) << qPrintable(path);
    return index < 0 ? ItemRecord() : *dataOf(catalog).recordAt(quint64(index));
}

QByteArray fieldAt(const CatalogRef &catalog, const QString &path, quint32 field)
{
    return itemValues(dataOf(catalog).fields, recordAt(catalog, path).id).value(field);
}

QByteArray thumbnailAt(const CatalogRef &catalog, const QString &path)
{
    QByteArray bytes;
    dbGetBlock(catalog->id(), recordAt(catalog, path).id, BlockType::Thumbnail, &bytes);
    return bytes;
}

quint32 labelAt(const CatalogRef &catalog, const QString &path)
{
    return (recordAt(catalog, path).flags & ItemFlag::Label) >> ItemFlag::LabelShift;
}

QStringList openedByUpdate(Workbench &bench, const CatalogRef &catalog)
{
    const int watch = ::inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    // A watch doesn't cover subfolders, so each listed folder gets its own. The entry "." isn't
    // excluded, which brings in the top folder.
    for (QDirIterator at(bench.path(), QDir::Dirs | QDir::NoDotDot, QDirIterator::Subdirectories);
         at.hasNext();)
        ::inotify_add_watch(watch, at.next().toUtf8(), IN_OPEN);
    EXPECT_EQ(bench.update(catalog).result, 0);
    QStringList names;
    alignas(inotify_event) char events[1 << 16];
    const ssize_t size = ::read(watch, events, sizeof events);
    for (const char *at = events; at < events + size;) {
        const auto *event = reinterpret_cast<const inotify_event *>(at);
        const char *name = at + sizeof(inotify_event);
        // When a watched folder itself is opened, the event has no name and len is 0. Checking
        // IN_ISDIR first avoids reading a name that isn't there.
        if (!(event->mask & IN_ISDIR) && name[0] != '.') // hidden files only identify the volume
            names << name;
        at = name + event->len;
    }
    ::close(watch);
    // A file can be opened several times and in varying order. Files with the same name in
    // different folders count as one.
    names.removeDuplicates();
    names.sort();
    return names;
}

void annotate(const CatalogRef &catalog, const QString &path, int label)
{
    const quint32 item = recordAt(catalog, path).id;
    ASSERT_EQ(dbSetCatalogItemLabel(catalog->id(), item, label), 0);
    // Use labels from 1 up: for label 0, annotation expects no comment at all and would return -1.
    ASSERT_EQ(dbSetCatalogItemComment(catalog->id(), item, "über " + QString::number(label)), 0);
}

void setUpdated(const CatalogRef &catalog, int seconds)
{
    const auto edit = [=](dbmemCatBlock &block, CatalogFields &) {
        block.mCatalogUpdated = convRemoveSecondsFromMacDate(KVGetDateTime() + MacSeconds(seconds));
        return int(Result::Ok);
    };
    ASSERT_EQ(catalog->editFields(edit), 0);
}

int annotation(const CatalogRef &catalog, const QString &path)
{
    const quint32 label = labelAt(catalog, path);
    // Label 3 with the comment "über 3" gives 3, neither label nor comment gives 0, and label 3
    // with another comment gives -1.
    const QByteArray expected = label ? "über " + QByteArray::number(label) : QByteArray();
    return fieldAt(catalog, path, ItemField::Comment) == expected ? int(label) : -1;
}

void cancelEverything()
{
    for (const ProgressState &state : multiProgressStates())
        multiProgressStopProgress(state.id);
}
