/*
 * Finds catalogs by index, name, file name, UUID, cloud ID, audio disc or file node, and counts
 * running cataloging processes. Most searches go through the whole list in its order and take the
 * first match. Several versions of a catalog can share a UUID; their file names and paths then
 * decide which one is taken for the original. Some lookups return noID if nothing is found and
 * others 0, so check which one applies before comparing. Reading a UUID can change a catalog,
 * because a missing one is created.
 */
#include "catalog/library/cataloglookups.h"

#include "catalog/library/catalogadding.h"
#include "catalog/library/catalognames.h"
#include "catalog/records/audiodisc.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"
#include "core/text/textformats.h"

#include <algorithm>
#include <atomic>

static bool isSameText(const QString &a, const QString &b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

// Searches its own copy of the list and returns null if no catalog passes the test.
template <typename Test>
static CatalogRef firstCatalog(Test test)
{
    const CatalogList::List list = CatalogList::singleton().all();
    const auto found = std::find_if(list.begin(), list.end(), test);
    return found == list.end() ? nullptr : *found;
}

static quint32 idOr(const CatalogRef &catalog, quint32 none)
{
    return catalog ? catalog->id() : none;
}

void dbCountCatsAndFolders(quint32 *catalogs, quint32 *folders)
{
    *catalogs = quint32(CatalogList::singleton().all().size());
    *folders = quint32(CatalogFolders::singleton().all().size());
}

int dbGetCatIDFromCatIndex(quint32 index, quint32 *id)
{
    const CatalogList::List list = CatalogList::singleton().all();
    // If the index is too large, `id` isn't set. An index is only good as long as the list stays
    // the same.
    if (index >= list.size())
        return Result::NotFound;
    *id = list.at(index)->id();
    return Result::Ok;
}

std::vector<quint32> catalogsCalled(const QString &name)
{
    // Both names are brought into composed form, because "é" can be one character or an "e" with a
    // combining accent, and a plain comparison would take these for different names.
    const QString wanted = name.normalized(QString::NormalizationForm_C);
    std::vector<quint32> found;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (isSameText(catalog->name().normalized(QString::NormalizationForm_C), wanted))
            found.push_back(catalog->id());
    }
    return found;
}

quint32 dbGetCatalogIDFromName(const QString &name)
{
    const std::vector<quint32> found = catalogsCalled(name);
    return found.empty() ? noID : found.front();
}

QString dbPathForCatalogFileName(const QString &fileName, quint32 *folder)
{
    const CatalogRef found = firstCatalog([&](const CatalogRef &catalog) {
        return isSameText(QString::fromUtf8(catalog->field(CatalogField::FileName)), fileName);
    });
    // Without a match, `folder` keeps its old value, so callers have to check the path first.
    if (!found)
        return {};
    *folder = found->block().mCatFolderID;
    return found->path();
}

QString dbGetCatalogUUID(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return {};
    // Most calls should find a UUID and need no edit. The field is checked once more inside the
    // edit, since only there can the check and the change belong together.
    if (catalog->field(CatalogField::Uuid).isEmpty()) {
        const QByteArray fresh = newCatalogUuid();
        catalog
            ->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
                if (fields.value(CatalogField::Uuid).isEmpty()) // another thread may have created one
                    fields.insert(CatalogField::Uuid, fresh);
                return int(Result::Ok);
            })
            .ignore("a locked catalog can't get one");
    }
    // Read again instead of returning `fresh`, because another thread's UUID may have been kept,
    // or the edit may have been refused. In that case the result is null.
    const QByteArray uuid = catalog->field(CatalogField::Uuid);
    return uuid.isEmpty() ? QString() : QString::fromUtf8(uuid);
}

QString fileNameOfVersion(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    const QString uuid = catalog ? QString::fromUtf8(catalog->field(CatalogField::Uuid)) : QString();
    // A file name is only needed to tell versions with the same UUID apart, so a catalog without
    // other versions gets a null string.
    return CatalogList::singleton().allByUuid(uuid).size() > 1
        ? PMRStringStripExtension(QString::fromUtf8(catalog->field(CatalogField::FileName)))
        : QString();
}

static bool isNamedAfterCatalog(const CatalogRef &catalog)
{
    const QString file = QString::fromUtf8(catalog->field(CatalogField::FileName));
    // New files are named with safeFileName(), so the catalog's name has to go through it too
    // before it's compared. A catalog "Photos" in a file called "Photos copy" doesn't match.
    return isSameText(PMRStringStripExtension(file), safeFileName(catalog->name()));
}

quint32 dbGetCatIDFromUUID(const QString &uuid)
{
    const std::vector<CatalogRef> versions = CatalogList::singleton().allByUuid(uuid);
    // Pairs are compared by their first value, and false sorts before true, so a file named after
    // its catalog wins over any other. Among equals, the shorter path wins: (false, 40) comes
    // before (true, 20), and (false, 30) before both.
    const auto original = std::ranges::min_element(versions, {}, [](const CatalogRef &catalog) {
        return std::pair(!isNamedAfterCatalog(catalog), catalog->path().size());
    });
    return original == versions.end() ? noID : (*original)->id();
}

bool isCertainlyOriginal(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    const std::vector<CatalogRef> versions = catalog
        ? CatalogList::singleton().allByUuid(QString::fromUtf8(catalog->field(CatalogField::Uuid)))
        : std::vector<CatalogRef>();
    // A catalog without other versions is certain. Otherwise it has to be the only one named after
    // its catalog: if two versions in different folders both are, neither is certain, although
    // dbGetCatIDFromUUID() still picks one.
    return versions.size() < 2
        || (isNamedAfterCatalog(catalog) && std::ranges::count_if(versions, isNamedAfterCatalog) == 1);
}

quint32 dbGetCatalogForCloudID(const QString &cloudID, quint32 field)
{
    return idOr(firstCatalog([&](const CatalogRef &catalog) {
        const QByteArray value = catalog->field(field);
        // A null value would compare equal to an empty `cloudID`, so catalogs without this field
        // are left out first.
        return !value.isNull() && isSameText(QString::fromUtf8(value), cloudID);
    }),
        0);
}

// Discs of a set have the same barcode and release, but different playing times, which are part of their IDs.
// Different pressings of the same disc differ by only a few seconds.
static bool areOfOneSet(quint32 discID, quint32 otherID)
{
    constexpr int betweenPressings = 10;
    // Bits 8 to 23 hold the playing time in seconds: 0x0B0E100C gives 0x0E10, which is 3600. A
    // disc of 3605 seconds could be another pressing, while one of 3700 belongs to the same set.
    // If either time is 0, nothing can be said, and the result is false.
    const auto seconds = [](quint32 id) { return int(id >> 8 & 0xFFFF); };
    return seconds(discID) != 0 && seconds(otherID) != 0
        && qAbs(seconds(discID) - seconds(otherID)) > betweenPressings;
}

int dbFindDuplicateAudioCD(quint32 discID, const QString &barcode, const QString &release, quint32 *id)
{
    const auto hasText = [](const QByteArray &value, const QString &text) {
        return !text.isNull() && !value.isNull() && isSameText(QString::fromUtf8(value), text);
    };
    // Takes the first catalog that matches in either way, so an earlier one with the same barcode
    // wins over a later one with the same disc ID.
    const CatalogRef found = firstCatalog([&](const CatalogRef &catalog) {
        const quint32 otherID = AudioDisc::decode(catalog->field(CatalogField::AudioDisc)).discID;
        // A disc ID of 0 means that there is none, so two of them don't make a match.
        if (discID != 0 && otherID == discID)
            return true;
        return !areOfOneSet(discID, otherID)
            && (hasText(catalog->field(CatalogField::Barcode), barcode)
                || hasText(catalog->field(CatalogField::ReleaseId), release));
    });
    *id = idOr(found, noID);
    return found ? int(Result::Ok) : int(Result::Failed);
}

std::vector<quint32> dbGetAllCatalogsInCatFolder(quint32 folder)
{
    std::vector<quint32> ids;
    for (const CatalogRef &catalog : CatalogList::singleton().inFolder(folder))
        ids.push_back(catalog->id());
    return ids;
}

quint64 dbGetCatalogFileNodeNumber(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog ? catalog->file().inode : 0;
}

quint32 dbFindCatalogByFileNodeNumber(quint64 node)
{
    const auto hasNode = [node](const CatalogRef &catalog) { return catalog->file().inode == node; };
    // 0 stands for an unknown node number, so it mustn't match catalogs whose own number is 0.
    return node ? idOr(firstCatalog(hasNode), 0) : 0;
}

static std::atomic<int> catalogingProcesses = 0;

void CatalogingProcess(bool begins)
{
    int count = catalogingProcesses;
    // If another thread changes the counter first, the exchange fails and loads the new value into
    // `count`, and the next round calculates from that. A plain decrement couldn't stop at 0:
    // here, an end without a beginning leaves 0 instead of -1.
    while (!catalogingProcesses.compare_exchange_weak(count, begins ? count + 1 : qMax(0, count - 1))) { }
}

int catalogingProcessCount()
{
    return catalogingProcesses;
}
