#include "catalog/library/catalogadding.h"

#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"

#include <QUuid>

// Where a catalogue keeps its name, and what comes in with every new one.
namespace {
QString nameOf(const NewCatalog &catalog)
{
    const QByteArray name = catalog.fields.value(CatalogField::Name);
    return catalog.block.mMoreFlags & CatalogFlag::Utf8 ? PMRStringFromUTF8(name)
                                                        : PMRStringFromMacRoman(name);
}

QByteArray newUuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper().toLatin1();
}

void takeField(CatalogFields &fields, quint32 field, const CatalogFields &fresh)
{
    if (!fresh.value(field).isEmpty())
        fields.insert(field, fresh.value(field));
}

int writeAtOnce(const std::function<int()> &write)
{
    return write();
}

// The list and the disk get it at once. After a failure the catalogue can be used all the same, and every
// save tries anew.
int add(NewCatalog &catalog, const WaitForWriting &waitFor)
{
    dbmemCatBlock &block = catalog.block;
    // Somebody may have removed the folder while the catalogue was made, which can take hours.
    if (lsGetCatFolderPath(block.mCatFolderID).isNull() || placeOf(block.mCatFolderID) == FolderPlace::Gone)
        block.mCatFolderID = 0;
    const QString fileName = safeFileName(nameOf(catalog), catalogFileExtension(block.mCatalogIs64));
    catalog.fields.insert(CatalogField::FileName, fileName.toUtf8());
    const auto added = std::make_shared<Catalog>(block, catalog.fields);
    CatalogList::singleton().add(added);
    const int error =
        waitFor([&] { return CatalogStorage::saveNew(added, catalog.data, std::move(catalog.blocks)); });
    lsMemoryQuotaCatalogLoaded(block.mCatID);
    return error;
}
}

Result lsAddNewCatalog(NewCatalog &&catalog, quint32 *id)
{
    return lsAddNewCatalog(std::move(catalog), id, writeAtOnce);
}

Result lsAddNewCatalog(NewCatalog &&catalog, quint32 *id, const WaitForWriting &waitFor)
{
    dbmemCatBlock &block = catalog.block;
    CatalogFields &fields = catalog.fields;
    block.mCatID = CatalogList::singleton().takeNextID();
    if (id)
        *id = block.mCatID;
    if (block.mCatalogIs64)
        block.mMoreFlags |= CatalogFlag::Utf8;
    if (nameOf(catalog).isEmpty()) {
        TavForceLog("lsAddNewCatalog has empty name, use default");
        fields.insert(CatalogField::Name, Text::Untitled().toUtf8());
    }
    if (fields.value(CatalogField::Uuid).isEmpty())
        fields.insert(CatalogField::Uuid, newUuid());
    const int error = add(catalog, waitFor);
    announce(Notify::ItemAdded, dbGetCatalogToken(block.mCatID));
    return error;
}

// One flag tells how the texts of the items are written and how these are.
static void convertTexts(CatalogFields &fields, bool toUtf8)
{
    for (quint32 field : {CatalogField::Name, CatalogField::Comment, CatalogField::VolumeName}) {
        const auto text = fields.find(field);
        if (text != fields.end())
            *text =
                toUtf8 ? fromMacRoman(*text).toUtf8() : toMacRoman(QString::fromUtf8(*text)).value_or(*text);
    }
}

// What people have written about the catalogue stays; what tells of the disk is new.
static void keepOwnValues(const CatalogContents &old, NewCatalog &fresh)
{
    const dbmemCatBlock &before = old.block;
    dbmemCatBlock &block = fresh.block;
    block.mCatID = before.mCatID;
    block.mCatFolderID = before.mCatFolderID;
    block.mCreationVersionInfo = before.mCreationVersionInfo;
    block.mCatalogCreated = before.mCatalogCreated;
    block.mTheLabel = before.mTheLabel;
    block.mLoadCatDataAtStartup = before.mLoadCatDataAtStartup;
    block.mVolumeType = before.mVolumeType;
    block.mCatalogIs64 = before.mCatalogIs64;

    CatalogFields fields = old.fields;
    if ((before.mMoreFlags ^ block.mMoreFlags) & CatalogFlag::Utf8)
        convertTexts(fields, block.mMoreFlags & CatalogFlag::Utf8);
    if (!fields.contains(CatalogField::Icon))
        takeField(fields, CatalogField::Icon, fresh.fields);
    for (quint32 field : {CatalogField::ContentSize, CatalogField::Settings, CatalogField::Statistics})
        takeField(fields, field, fresh.fields);
    if (fields.value(CatalogField::Uuid).isEmpty())
        fields.insert(CatalogField::Uuid, newUuid());
    if (fields.value(CatalogField::Name).isEmpty()) {
        TavLog(formatText("updating catalog %i: item has no name! Default is set", {before.mCatID}));
        fields.insert(CatalogField::Name, "no name");
    }
    fresh.fields = fields;
}

Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id)
{
    return lsDoAnUpdate(std::move(catalog), id, writeAtOnce);
}

Result lsDoAnUpdate(NewCatalog &&catalog, quint32 id, const WaitForWriting &waitFor)
{
    const CatalogRef old = CatalogList::singleton().find(id);
    if (!old)
        return Result::FileNotFound;
    const int error =
        waitFor([&] { return CatalogStorage::replace(old, std::move(catalog), keepOwnValues); });
    if (!error)
        lsMemoryQuotaCatalogLoaded(id);
    const bool isGone =
        error && !feFileExists(old->path()) && placeOf(old->block().mCatFolderID) != FolderPlace::Away;
    if (!isGone)
        return error;
    // Somebody has deleted the file during the update.
    keepOwnValues(old->contents(), catalog);
    CatalogList::singleton().remove(id);
    return add(catalog, waitFor);
}
