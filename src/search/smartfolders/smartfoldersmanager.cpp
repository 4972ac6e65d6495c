/*
 * Keeps each smart folder as a query file in one folder, and leaves the tree of groups, names and
 * tokens to FileTree. willLoad() picks that folder, shared or private, and baseFolder() hands it
 * out afterwards. Saving loads the file again, merges its rows with the edited ones, puts the
 * label back and registers an undo step, which goes through the same saving. One manager at a time
 * is reachable through sharedManager(), from its constructor to its destructor.
 */
#include "search/smartfolders/smartfoldersmanager.h"

#include "catalog/database/database.h"
#include "catalog/filetrees/filetreeitem.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/leftalone.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "core/text/stringutils.h"
#include "platform/files/hangingservers.h"
#include "search/found/founditem.h"
#include "search/query/findqueryxml.h"
#include "search/smartfolders/defaultsearches.h"
#include "search/smartfolders/smartfolders.texts.h"

namespace {

// In bytes. The same limit holds for loading a file and for isReadable().
constexpr quint64 largestQuery = 1 << 20; // enough for thousands of catalogs
// Raise this when defaultSearches() gets new entries. Whoever has a lower number stored then goes
// through installDefaults() again, which also brings back defaults that they have deleted. At an
// equal number, deleted ones stay away.
constexpr int defaultsVersion = 2;
const Pref<int> installedDefaults{"InstalledDefaultSmartFolders", 0};

// The extension must stay the same as the suffix that installDefaults() writes.
const FileTreeKind smartFolderKind = {.rootClass = ItemClass::SmartFoldersRoot,
    .groupClass = ItemClass::SmartFolderGroup,
    .fileClass = ItemClass::SmartFolder,
    .extension = "query",
    .values = {.rootTag = "VextalQuery", .contentTag = "row"},
    .groupIcon = "SmartFolderGroup",
    .fileIcon = "SmartFolder",
    .newFile = Text::SmartFolderName,
    .filesExpand = false};

// Returns a reference, so that the constructor and destructor can set the pointer. A second
// manager would take the place of the first, and the end of either one clears it.
VXSmartFoldersManager *&currentManager()
{
    static VXSmartFoldersManager *manager = nullptr;
    return manager;
}

}

VXSmartFoldersManager::VXSmartFoldersManager()
    : FileTree(smartFolderKind)
{
    currentManager() = this;
    VextalItem::registerKind(
        ItemClass::SmartFolder, [](const pmrToken &token, const ItemRef &parent) -> ItemRef {
            return std::make_shared<WithHits<FileTreeItem>>(token, parent);
        });
}

VXSmartFoldersManager::~VXSmartFoldersManager()
{
    currentManager() = nullptr;
}

VXSmartFoldersManager *VXSmartFoldersManager::sharedManager()
{
    return currentManager();
}

// Chooses the folder. It stays the same until the next load, even if the shared folder is created meanwhile,
// because the IDs belong to it.
void VXSmartFoldersManager::willLoad()
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QString shared = database ? database->sharedDatabaseInfoFolder(false) + "/SmartFolders" : QString();
    const QString dataFolder = tavLogAppSupportFolderPath();
    // If people reload the database while its disk is away, its smart folders come back with the disk.
    const bool isAway = shared == m_folder && !feLeadsToFolder(CatalogFolders::singleton().databasePath());
    m_isShared = !shared.isNull()
        && (isAway || fePathIsFolder(shared) || !platform::mayAskFor(fileSystemPath(shared))); // or it hangs
    m_folder = m_isShared ? shared : dataFolder.isNull() ? QString() : dataFolder + "/SmartFolders";
    if (!m_isShared && installedDefaults.get() < defaultsVersion)
        installDefaults();
}

// Creates nothing but the private folder. The shared one is returned as it is, because people
// decide to share by creating it themselves. Returns null if there is no folder or it can't be
// created.
QString VXSmartFoldersManager::baseFolder(bool create)
{
    if (!create || m_folder.isNull() || m_isShared || feMakeFolder(m_folder) == 0)
        return m_folder;
    TavLog(formatText("error creating smart folders directory %@", {m_folder}));
    return {};
}

// Keeps people's own smart folders with the same names.
void VXSmartFoldersManager::installDefaults() const
{
    // Leaves before the version is stored, so that willLoad() finds the old number again.
    if (feMakeFolder(m_folder))
        return; // tries again at the next start
    for (const auto &[name, query] : defaultSearches()) {
        const QString path = m_folder + '/' + feColonNameForString(name) + ".query";
        if (feFileExists(path))
            continue;
        feSaveFileItself(path, findQueryAsXMLString(query).toUtf8(), false)
            .logFailure(("setupSmartFolders: " + name).toUtf8());
    }
    installedDefaults.set(defaultsVersion);
}

// Checks the size first, so that a huge file is never parsed. A query without rows counts as
// unreadable too.
bool VXSmartFoldersManager::isReadable(const QByteArray &text) const
{
    if (quint64(text.size()) > largestQuery)
        return false;
    const std::optional<findQueryRecord> query = findNewQueryFromXMLString(QString::fromUtf8(text));
    return query && !query->rows.empty();
}

Result VXSmartFoldersManager::addSmartFolder(
    const QString &name, const QString &query, quint32 group, pmrToken *added)
{
    return addFile(name, query.toUtf8(), group, added);
}

// Copies the text of the file rather than a parsed query, so everything in it goes along,
// including the label. Groups can't be duplicated here.
Result VXSmartFoldersManager::duplicateSmartFolder(const pmrToken &smartFolder, pmrToken *added)
{
    const std::optional<Entry> entry = find(smartFolder);
    if (!entry || entry->isGroup)
        return Result::Failed;
    QByteArray text;
    if (const int error = feLoadFile(path(smartFolder), &text, largestQuery))
        return error;
    return addFile(name(smartFolder) + Text::CopySuffix(), text, entry->parent, added);
}

QString VXSmartFoldersManager::query(const pmrToken &smartFolder) const
{
    QByteArray text;
    const std::optional<Entry> entry = find(smartFolder);
    if (!entry || entry->isGroup || feLoadFile(path(smartFolder), &text, largestQuery) != 0)
        return {};
    return QString::fromUtf8(text);
}

// Merges rows by comparing three versions. A row that was shown but is gone from the file was
// removed by others, so it goes; a row that is new in the file is appended. If A and B were shown,
// the file now has A and C, and ours has A, B and D, the result is A, D, C. Everything except the
// rows comes from ours. If one of the three can't be parsed, ours is used unchanged.
static QString withChangesOfOthers(const QString &ours, const QString &shown, const QString &theirs)
{
    const auto before = findNewQueryFromXMLString(shown), now = findNewQueryFromXMLString(theirs);
    std::optional<findQueryRecord> merged = findNewQueryFromXMLString(ours);
    if (!before || !now || !merged)
        return ours;
    // Rows count as equal if they give the same XML. An edited row is therefore a new one, and
    // stays even if others have removed its former version.
    const auto has = [](const findQueryRecord &query, const findQueryRow &row) {
        const auto text = [](const findQueryRow &one) { return findQueryAsXMLString({.rows = {one}}); };
        return std::ranges::find(query.rows, text(row), text) != query.rows.end();
    };
    const size_t removed = std::erase_if(
        merged->rows, [&](const findQueryRow &row) { return has(*before, row) && !has(*now, row); });
    size_t added = 0;
    for (const findQueryRow &row : now->rows) {
        // Rows of others that would exceed the limit are left out, while ours all have their
        // place.
        if (has(*before, row) || has(*merged, row) || merged->rows.size() == findQueryRecord::mostRows)
            continue;
        merged->rows.push_back(row);
        ++added;
    }
    // If the removals of others would leave no row, ours wins, because isReadable() rejects a
    // query without rows.
    return removed + added == 0 || merged->rows.empty() ? ours : findQueryAsXMLString(*merged);
}

// Keeps the label in the file, because another computer may have changed it. Doesn't touch files of other
// programs that just have the same suffix.
Result VXSmartFoldersManager::saveSmartFolder(
    const pmrToken &smartFolder, const QString &ours, const QString &shown)
{
    // Must come before the file is loaded and last until it is replaced. Otherwise, a change made
    // in between would be missing from the merge and get overwritten.
    OwnTurn turn(*this);
    if (const Result error = turn.await())
        return error;
    QByteArray before;
    if (const int error = feLoadFile(path(smartFolder), &before, largestQuery))
        return error;
    const FileValues &values = kind().values;
    if (!findNewQueryFromXMLString(QString::fromUtf8(before)))
        return Result::BadParameter;
    const QString newQuery = withChangesOfOthers(ours, shown, QString::fromUtf8(before));
    const QByteArray text = values.replaced(newQuery.toUtf8(), labelTag, values.find(before, labelTag));
    const Result error = text.isNull() ? Result(Result::BadParameter) : replaceFile(smartFolder, text);
    if (!error) {
        // Remembers the merged query, not ours, as the expected one. Otherwise, takeBack() would
        // see the rows of others as a later change and refuse. The former text contains an old
        // label, but saving it puts in the label that the file has by then.
        UndoManager::singleton().registerUndo(this, Text::ChangeOfConditions(),
            [this, path = pathInside(smartFolder), former = QString::fromUtf8(before), newQuery] {
                takeBack(path, former, newQuery);
            });
    }
    return error;
}

// Parses the query and writes it again, so that differences in formatting don't count as changes
// of the conditions.
static QString conditionsOf(const QString &query)
{
    const std::optional<findQueryRecord> record = findNewQueryFromXMLString(query);
    return record ? findQueryAsXMLString(*record) : QString();
}

// Finds the smart folder by its path, because it gets a new ID if its group comes back from the Trash.
void VXSmartFoldersManager::takeBack(const QString &path, const QString &former, const QString &expected)
{
    const pmrToken smartFolder = tokenOfFile(findPath(path));
    // Undoes nothing if the conditions have changed since that save, because this would discard
    // the newer ones. A file that can't be loaded gives null here and is left alone as well.
    if (conditionsOf(query(smartFolder)) != conditionsOf(expected))
        return tellLeftAlone(1);
    if (const Result error = saveSmartFolder(smartFolder, former))
        return tellAndKeepStep(Text::ToSaveSmartFolder, error, name(smartFolder));
    announce(Notify::SmartFolderRestored, smartFolder);
}

void VXSmartFoldersManager::monitorChangesToFolder(const QString &path)
{
    // The conversion has to happen here, because Delegate is a private base and std::make_unique()
    // couldn't convert to it. Assigning the new watcher destroys the one for the former folder.
    Delegate &delegate = *this;
    m_watcher = std::make_unique<VXFileSystemWatcherThread>(path, delegate);
    m_watcher->start();
}

// Any deletion refreshes the tree, whatever the path. The handlers for created, renamed and
// modified files do nothing.
void VXSmartFoldersManager::fsItemDeleted(const QString &)
{
    refresh();
}
