/*
 * Puts a finished new catalog into the list and gets its file written. lsAddNewCatalog() assigns
 * the ID and fills in a missing name and UUID, then listAndSaveCatalog() settles the folder and
 * file name and either saves the catalog or only fills it. The notification comes last and is sent
 * even if saving failed.
 */
#include "catalog/library/catalogadding.h"

#include "catalog/contents/arrivals.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"

#include <QUuid>

// Adding new catalogs to the list and saving them.
namespace {
QString nameOf(const NewCatalog &catalog)
{
    const QByteArray name = catalog.fields.value(CatalogField::Name);
    return catalog.block.mMoreFlags & CatalogFlag::Utf8 ? PMRStringFromUTF8(name)
                                                        : PMRStringFromMacRoman(name);
}
}

QByteArray newCatalogUuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper().toLatin1();
}

int writeAtOnce(const std::function<int()> &write)
{
    return write();
}

Result listAndSaveCatalog(NewCatalog &catalog, const WaitForWriting &waitFor)
{
    dbmemCatBlock &block = catalog.block;
    // Making a catalog can take hours, and somebody may have removed the folder in the meantime.
    if (lsGetCatFolderPath(block.mCatFolderID).isNull() || placeOf(block.mCatFolderID) == FolderPlace::Gone)
        block.mCatFolderID = 0;
    // The extension depends on the format. The file name has to be in the fields before the
    // Catalog is made from them.
    const QString fileName = safeFileName(nameOf(catalog), catalogFileExtension(block.mCatalogIs64));
    catalog.fields.insert(CatalogField::FileName, fileName.toUtf8());
    const auto added = std::make_shared<Catalog>(block, catalog.fields);
    CatalogList::singleton().add(added);
    if (!waitFor) {
        CatalogStorage::fill(*added, catalog.data, std::move(catalog.blocks));
        return Result::Ok;
    }
    // The inner function refers to local variables and moves the blocks away, so `waitFor` has to
    // call it exactly once and mustn't return before it has finished.
    const int error =
        waitFor([&] { return CatalogStorage::saveNew(added, catalog.data, std::move(catalog.blocks)); });
    lsMemoryQuotaCatalogLoaded(block.mCatID);
    return error;
}

Result lsAddNewCatalog(NewCatalog &&catalog, quint32 *id, const WaitForWriting &waitFor)
{
    dbmemCatBlock &block = catalog.block;
    CatalogFields &fields = catalog.fields;
    block.mCatID = CatalogList::singleton().takeNextID();
    // Set before anything is saved, so callers get the ID even if the result is an error.
    if (id)
        *id = block.mCatID;
    // This has to come before nameOf(), which decodes the name according to this flag.
    if (block.mCatalogIs64)
        block.mMoreFlags |= CatalogFlag::Utf8;
    if (nameOf(catalog).isEmpty()) {
        TavForceLog("lsAddNewCatalog has empty name, use default");
        fields.insert(CatalogField::Name, Text::Untitled().toUtf8());
    }
    if (fields.value(CatalogField::Uuid).isEmpty())
        fields.insert(CatalogField::Uuid, newCatalogUuid());
    noteArrivals(fields, 1, catalog.data);
    const int error = listAndSaveCatalog(catalog, waitFor);
    announce(Notify::ItemAdded, dbGetCatalogToken(block.mCatID));
    return error;
}
