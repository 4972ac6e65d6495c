/*
 * Finds the files behind catalog items and asks people for a medium that is missing.
 * FileFinder::path() goes through bringMedium(), which remembers an answer per catalog and leaves
 * the asking to reachesCatalogedFiles(). A refusal clears m_mayAsk, and from then on a catalog
 * whose medium is missing or has a twin fails without a question, while the others still work.
 * bringMediaOrKeepStep() uses the same path to guard undo steps.
 */
#include "catalog/items/filefinder.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/sequenceframes.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/undo.h"
#include "core/files/fileengine.h"

#include <algorithm>

bool hasFileToRead(const VextalItem &item)
{
    const RealItem real(item);
    return !real.isItem()
        || (!isInCloud(item) && !answersPathOfArchive(ItemReader(real.catID, real.catItemID)));
}

QStringList filesForOthers(const VextalItem &item)
{
    const bool isUncertain = ask<Volumes>()->hasTwin(RealItem(item).catID);
    const QString path = isUncertain || item.fileIsInsideArchive() ? QString() : item.POSIXPathIfOnline();
    if (path.isNull())
        return {};
    if (item.isMetaCatalogItem())
        return framesOfSequence(path);
    return feFileExists(path) ? QStringList{path} : QStringList();
}

bool hasOtherFile(const VextalItem &item, const QString &path)
{
    const RealItem real(item);
    return feFileExists(path) && CatalogedFile(real.catID, real.catItemID).isExchanged(path);
}

bool FileFinder::reachesCatalogedFiles(quint32 catalog)
{
    const auto volumes = ask<Volumes>();
    // A mounted disk with a twin needs an answer too, since being mounted doesn't tell which of
    // the two it is.
    if (volumes->mountedPath(catalog).isNull() || volumes->hasTwin(catalog)) {
        if (!m_mayAsk || isCloudCatalog(catalog))
            return false;
        m_mayAsk = !volumes->pleaseInsert(catalog).isNull();
        if (!m_mayAsk)
            return false;
    }
    // If people couldn't be told about a missing folder, each missing file is reported instead.
    if (!catalogStartPath(catalog).isNull() || !volumes->offerToReconnect(catalog))
        return true;
    return !catalogStartPath(catalog).isNull();
}

bool FileFinder::bringMedium(quint32 catalog)
{
    // People with one drive may have exchanged the medium for the one of another catalog.
    const bool isAway = m_media.value(catalog) && ask<Volumes>()->mountedPath(catalog).isNull();
    // A remembered false stays, so a medium that didn't come isn't asked for again. A remembered
    // true is checked anew once its volume is no longer mounted.
    if (isAway || !m_media.contains(catalog))
        m_media.insert(catalog, reachesCatalogedFiles(catalog));
    return m_media.value(catalog);
}

QString FileFinder::path(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    if (real.theClass != ItemClass::Item)
        return item.currentPath(false);
    if (!bringMedium(real.catID))
        return {};
    const QString path = dbGetCatalogItemPath(real.catID, real.catItemID, PathOption::MountDiskImages);
    return item.isMetaCatalogItem() ? firstFrameOfSequence(path) : path;
}

bool bringMediaOrKeepStep(const QSet<quint32> &catalogs)
{
    // The search stops at the first catalog that fails, so one refusal ends the questions although
    // each catalog gets a fresh finder.
    const bool areHere = std::ranges::all_of(catalogs, [](quint32 catalog) {
        return !CatalogList::singleton().find(catalog) // nobody knows its medium any more
            || (FileFinder().bringMedium(catalog) && ask<Volumes>()->volumeIsCertain(catalog, true));
    });
    if (!areHere)
        UndoManager::singleton().keepStep();
    return areHere;
}
