#include "cataloging/update/sidecarmoves.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/entries/knownfile.h"
#include "catalog/hooks/volumes.h"
#include "catalog/media/filekinds.h"
#include "cataloging/update/leftsidecars.h"
#include "cataloging/update/metadataupdater.h"
#include "core/feedback/job.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"

#include <QDir>
#include <QFileInfo>

namespace {
class SidecarMoves {
public:
    explicit SidecarMoves(quint32 catalog)
        : m_catalog(catalog)
        , m_top(catalogStartPath(catalog))
    {
    }

    bool follow(quint32 item, const QByteArray &note);
    void moveEntries() const;
    void findSuccessor(quint32 item, const QByteArray &note);
    void readSuccessors(Progress &progress) const;

private:
    struct Move {
        QString from, to;
    };

    bool moveTo(const QString &path, const QString &former, const QByteArray &known);

    const quint32 m_catalog;
    const QString m_top;
    std::vector<Move> m_moved;
    struct Successor {
        QString path;
        QByteArray sidecars;
    };
    // New files with the old names, which an update has read with these sidecars, by their catalogs and IDs.
    // Also files that have moved here from another catalog, which were read without any.
    QMap<std::pair<quint32, quint32>, Successor> m_successors;
};

// Returns false if the next update should try again.
bool SidecarMoves::moveTo(const QString &path, const QString &former, const QByteArray &known)
{
    platform::FileId file, old;
    if (platform::fileId(fileSystemPath(path), &file) != 0)
        return false;
    const bool isThere = platform::fileId(fileSystemPath(former), &old) == 0;
    if (isThere && old.size == file.size && old.modified == file.modified) // it's only a copy
        return true;
    if (!sidecarsWithValues(path).isEmpty()) // those of another file, which may also follow theirs
        return false;
    const auto isSame = [&](const QString &sidecar) {
        platform::FileId now;
        return platform::fileId(fileSystemPath(sidecar), &now) == 0 && now.isRegular()
            && now.device == file.device && isAmong(known, now);
    };
    const QStringList leftBehind =
        SidecarsToMove(former, path, isSame).follow([this](const QString &from, const QString &to) {
            const Result error = feMoveItem(from, to);
            if (!error)
                m_moved.push_back({from, to});
            return error;
        });
    return leftBehind.isEmpty();
}

// Returns false if the next update should try again.
bool SidecarMoves::follow(quint32 item, const QByteArray &note)
{
    if (ItemReader(m_catalog, item).field(leftSidecarsField) != note) // events have given the item a new ID
        return false;
    const auto [formerPath, known] = LeftSidecarsNote::decode(note);
    const QString path = dbGetCatalogItemPath(m_catalog, item);
    if (path.isNull() || !moveTo(path, QDir::cleanPath(m_top + fileNameText(formerPath)), known))
        return false;
    if (formerPath.startsWith("/../"))
        m_successors.insert({m_catalog, item}, {path, {}});
    const QByteArray sidecars = sizesAndDatesOfSidecars(path);
    const QByteArray left = sidecars.isEmpty() ? LeftSidecarsNote().encode() : QByteArray();
    editItem(m_catalog, item, [&](ItemEditor &editor) {
        const int error = editor.setField(leftSidecarsField, left);
        return error ? error : editor.editDetails([&](ItemDetails &details) {
            return details.setData(knownSidecars, sidecars);
        });
    }).logFailure("storing that the sidecars have followed");
    return true;
}

// The catalog lists the sidecars, too.
void SidecarMoves::moveEntries() const
{
    std::vector<std::pair<quint32, QByteArray>> names;
    QMap<quint32, quint32> folders;
    const CatalogSnapshot catalog(m_catalog);
    for (const auto &[from, to] : m_moved) {
        const quint32 entry = dbFindCatItemByFinderPath(m_catalog, from);
        const QFileInfo target(to);
        if (entry == noID)
            continue;
        const quint32 folder =
            target.path() == m_top ? 0 : dbFindCatItemByFinderPath(m_catalog, target.path());
        if (target.fileName() != QFileInfo(from).fileName())
            names.emplace_back(entry, catalog.storedName(target.fileName()).toUtf8());
        if (folder != noID && folder != ItemReader(catalog, entry).parent())
            folders.insert(entry, folder);
    }
    QHash<quint32, quint32> newIDs;
    if (!names.empty())
        dbCatItemFilesWereRenamed(m_catalog, names).logFailure("renaming the items of sidecars");
    if (!folders.isEmpty())
        dbCatItemFilesWereMoved(m_catalog, folders, &newIDs).logFailure("moving the items of sidecars");
}

void SidecarMoves::findSuccessor(quint32 item, const QByteArray &note)
{
    const auto [formerPath, known] = LeftSidecarsNote::decode(note);
    const QString path = QDir::cleanPath(m_top + fileNameText(formerPath));
    if (!feFileExists(path)) // most have none, and the catalogs take longer to tell
        return;
    const ItemReader file(m_catalog, item);
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        const ItemReader successor(catalog->id(), dbFindCatItemByFinderPath(catalog->id(), path));
        // If that was only renamed, too, the update has kept its values.
        if (successor && takesEdits(catalog->id()) && successor.field(leftSidecarsField).isEmpty()
            && !Identity::of(successor.record()).isUnchanged(Identity::of(file.record())))
            m_successors.insert({catalog->id(), successor.id()},
                {dbGetCatalogItemPath(catalog->id(), successor.id()), known});
    }
}

// If the sidecars are still there, the new file gets a note that none may follow it. Only the catalog knows
// then what is true of it.
void SidecarMoves::readSuccessors(Progress &progress) const
{
    for (const auto &[id, successor] : m_successors.asKeyValueRange()) {
        const auto &[catalog, item] = id;
        const auto &[path, known] = successor;
        const auto isThere = [&] { return dbGetCatalogItemPath(catalog, item) == path; };
        const QStringList sidecars = sidecarsWithValues(path);
        const bool hasOwn = std::ranges::any_of(sidecars, [&](const QString &sidecar) {
            platform::FileId now;
            return platform::fileId(fileSystemPath(sidecar), &now) != 0 || !isAmong(known, now);
        });
        std::function<Result()> store;
        const auto read = [&](Progress &) {
            store = hasOwn ? VXMetadataUpdater::readAgain(catalog, item, path)
                           : VXMetadataUpdater::readWithoutSidecars(catalog, item, path);
            return int(Result::Ok);
        };
        if (!isThere() || runJob(progress, read) || !isThere())
            continue;
        Result error = store();
        if (!error && !hasOwn && !sidecars.isEmpty())
            error = editItem(catalog, item, [](ItemEditor &editor) {
                return editor.setField(leftSidecarsField, LeftSidecarsNote().encode());
            });
        error.logFailure("reading a file without the sidecar of another one");
    }
}
}

// A raw photo and its JPEG may have moved together. The JPEG comes later, so that it doesn't take the sidecar
// of the other. Films come before other photos for the same reason, but a .mov is usually part of a photo.
static int turnOf(const QByteArray &note)
{
    const QString name = fileNameText(LeftSidecarsNote::decode(note).formerPath);
    enum { Raw, Film, Photo, PartOfPhoto };
    return isUndevelopedPhoto(name)                  ? Raw
        : name.endsWith(".mov", Qt::CaseInsensitive) ? PartOfPhoto
        : fteIsMovieSuffix(name)                     ? Film
                                                     : Photo;
}

void moveLeftSidecars(quint32 catalog, Progress &progress)
{
    std::vector<std::pair<quint32, QByteArray>> files;
    const CatalogSnapshot snapshot(catalog);
    for (const flexRecord &field : snapshot.data().fields) {
        if (field.field == leftSidecarsField
            && !LeftSidecarsNote::decode(field.data.toByteArray()).sidecars.isEmpty())
            files.emplace_back(field.id, field.data.toByteArray());
    }
    SidecarMoves moves(catalog);
    for (const auto &[item, note] : files)
        moves.findSuccessor(item, note);
    if (refusalOfEdits(catalog) || !ask<Volumes>()->volumeIsCertain(catalog, false))
        files.clear();
    // If files were renumbered, the first sidecar that moves makes room for the next one. That may be before
    // or after it in the catalog.
    quint64 done = 0;
    for (size_t before = 0; files.size() != before && !progress.isCancelled();) {
        before = files.size();
        std::ranges::reverse(files);
        std::ranges::stable_sort(files, {}, [](const auto &file) { return turnOf(file.second); });
        std::erase_if(files, [&](const auto &file) {
            progress.setDone(++done);
            return !progress.isCancelled() && moves.follow(file.first, file.second);
        });
    }
    moves.moveEntries();
    moves.readSuccessors(progress);
}
