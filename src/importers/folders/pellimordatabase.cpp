#include "catalog/database/database.h"
#include "catalog/library/folderentries.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "importers/folders/folders.h"
#include "importers/folders/folders.texts.h"
#include "importers/request/failurelist.h"
#include "platform/files/copying.h"
#include "platform/files/folderreading.h"

#include <QFile>
#include <cerrno>

namespace {
constexpr char iconFileName[] = "folder.png";

// Whether a name is free, or taken by the same file (copied before) or by another one.
enum class Place { Free, HasTheFile, HasAnother };

Place placeAt(const QString &source, const QString &target)
{
    constexpr qint64 portion = 1 << 20;
    if (!feFileExists(target))
        return Place::Free;
    QFile one(source), other(target);
    if (!one.open(QIODevice::ReadOnly) || !other.open(QIODevice::ReadOnly) || one.size() != other.size())
        return Place::HasAnother;
    while (!one.atEnd()) {
        const QByteArray bytes = one.read(portion);
        if (bytes.isEmpty() || bytes != other.read(portion))
            return Place::HasAnother;
    }
    return Place::HasTheFile;
}

class DatabaseCopy {
public:
    explicit DatabaseCopy(Progress &progress)
        : m_progress(progress)
    {
    }
    void copyFolder(const QString &source, const QString &destination);
    const FailureList &failures() const { return m_failures; }
    bool isEmpty() const { return m_seen == 0; }

private:
    struct Folder {
        QString source, destination;
    };

    void copyEntries(const Folder &folder);
    void beginFolder(const Folder &folder);
    void copyInformation(const Folder &folder, const QString &name);
    void copyCatalog(const QString &source, const QString &folder);
    void note(const QString &path, int error);

    Progress &m_progress;
    quint64 m_seen = 0;
    std::vector<Folder> m_toCopy;
    FailureList m_failures;
};

void DatabaseCopy::note(const QString &path, int error)
{
    m_failures.add(QFileInfo(path).fileName(), error);
}

// Copies the folder's label and comment, or its icon, unless the target already has one.
void DatabaseCopy::copyInformation(const Folder &folder, const QString &name)
{
    platform::CopyObserver observer;
    const QString source = folder.source + '/' + name;
    const int error = feFileExists(source) ? platform::copyItem(fileSystemPath(source),
                          fileSystemPath(folder.destination + '/' + name), {}, observer)
                                           : 0;
    if (error && error != EEXIST)
        note(source, error);
}

// Only the main thread may change the database's lists.
void DatabaseCopy::beginFolder(const Folder &folder)
{
    Result error = QDir().mkpath(folder.destination) ? Result::Ok : Result::AccessDenied;
    copyInformation(folder, FolderInformation::fileName());
    copyInformation(folder, iconFileName);
    if (!error)
        RunLoop::onMain([&] { error = VXCoreDatabase::instance()->addNewFolder(folder.destination); }, true);
    if (error)
        note(folder.source, error);
    m_toCopy.push_back(folder);
}

void DatabaseCopy::copyCatalog(const QString &source, const QString &folder)
{
    platform::CopyObserver observer;
    const QFileInfo file(source);
    const QString suffix = file.suffix().isEmpty() ? QString() : '.' + file.suffix();
    QString target = folder + '/' + file.fileName();
    Place place;
    for (int number = 1; (place = placeAt(source, target)) == Place::HasAnother; ++number)
        target = folder + '/' + file.completeBaseName() + ' ' + QString::number(number) + suffix;
    if (place == Place::HasTheFile)
        return;
    Result error = platform::copyItem(fileSystemPath(source), fileSystemPath(target),
        {.rights = platform::CopyOptions::Rights::KeptButWritable}, observer);
    if (!error)
        RunLoop::onMain([&] { error = VXCoreDatabase::instance()->addNewCatalogFile(target); }, true);
    if (error)
        note(source, error);
}

void DatabaseCopy::copyEntries(const Folder &folder)
{
    platform::FileId root;
    platform::FolderListing listing;
    const std::atomic<bool> neverStops = false;
    const QByteArray path = fileSystemPath(folder.source);
    int error = platform::fileId(path, &root, true);
    error = error ? error : platform::readFolder(path, root, neverStops, &listing);
    if (error)
        return note(folder.source, error);
    for (const platform::FolderEntry &entry : listing.entries) {
        const QString name = fileNameText(entry.name.toByteArray());
        const QString source = folder.source + '/' + name;
        if (m_progress.isCancelled())
            return;
        if (entry.kind == platform::FolderEntry::Folder && !name.startsWith('.')
            && !isDatabaseInformation(name))
            beginFolder({source, folder.destination + '/' + name});
        if (entry.kind != platform::FolderEntry::File || name.startsWith('.') || name == "Icon\r"
            || name == iconFileName || FolderInformation::isFileName(name))
            continue;
        m_progress.setItemName(name);
        m_progress.setDone(++m_seen);
        if (lsIsValidCatalogFile(source))
            copyCatalog(source, folder.destination);
        else
            note(source, Result::DamagedChain);
    }
}

void DatabaseCopy::copyFolder(const QString &source, const QString &destination)
{
    m_toCopy = {{source, destination}};
    while (!m_toCopy.empty() && !m_progress.isCancelled()) {
        const Folder folder = m_toCopy.back();
        m_toCopy.pop_back();
        copyEntries(folder);
    }
}

bool liesInside(const QString &folder, const QString &outer)
{
    return (QFileInfo(folder).canonicalFilePath() + '/')
        .startsWith(QFileInfo(outer).canonicalFilePath() + '/');
}
}

ImportOutcome copyPellimorDatabase(const ImportRequest &request, ListedVolumes &, Progress &progress)
{
    QString destination = lsGetCatFolderPath(request.targetFolder);
    if (destination.isNull()) // deleted in the meantime
        destination = lsGetCatFolderPath(0);
    if (liesInside(destination, request.path))
        return {ImportOutcome::Trouble, Text::IntoItself()};
    DatabaseCopy copy(progress);
    copy.copyFolder(request.path, destination);
    if (!copy.failures().isEmpty())
        return {ImportOutcome::Trouble, copy.failures().text(Text::CatalogsNotCopied)};
    return {copy.isEmpty() ? ImportOutcome::Imported : ImportOutcome::Settled};
}
