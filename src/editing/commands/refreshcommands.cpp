#include "editing/commands/refreshcommands.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/itemjob.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/announce.h"
#include "cataloging/update/metadataupdater.h"
#include "core/files/fileengine.h"
#include "editing/commands/commands.texts.h"
#include "editing/commands/metadatamenu.h"
#include "editing/panels/panels.texts.h"

namespace {
void syncMetadataForItems(const ItemRequest &request)
{
    runOnFiles(thoseThat(VXMetadataUpdater::canUpdateItem, request.items),
        {.title = Text::UpdatingMetadata,
            .operation = Text::ToUpdateMetadata,
            // Comments and tags that exist only in the catalog are written to the file.
            .files = ItemJob::Files::Changed,
            .notification = Notify::MetadataChanged,
            .mostOneByOne = 4},
        VXMetadataUpdater::workFor);
}

using DateOfItem = QDateTime (VextalItem::*)() const;

template <DateOfItem date>
bool hasDate(const VextalItem &item)
{
    return item.realToken().theClass == ItemClass::Item && (item.*date)().isValid();
}

bool takesCreationDate(const VextalItem &item)
{
    return item.isEditable() && !item.isWriteProtected() && !item.fileIsInsideArchive();
}

template <DateOfItem date>
int setCreationDate(VextalItem &item, const QString &path)
{
    const pmrToken real = item.realToken();
    const QDateTime made = (item.*date)();
    if (path.isNull() || !feFileExists(path))
        return Result::FileNotFound;
    if (!takesCreationDate(item))
        return Result::AccessDenied;
    if (const Result another = CatalogedFile(real.catID, real.catItemID).check(path))
        return another;
    // Catalogs store the camera's local time, but files need an absolute time.
    if (const Result error = feSetFileCreationDate(path, QDateTime(made.date(), made.time())))
        return error;
    const Result error = dbUpdateDatesAndSizesForItem(real.catID, real.catItemID);
    announce(Notify::CatalogTextChanged, real);
    return error;
}

template <DateOfItem date>
void setCreationDateFromMetadata(const ItemRequest &request)
{
    runOnItems(thoseThat(hasDate<date>, request.items),
        {.title = Text::SettingCreationDates,
            .operation = Text::ToSetCreationDate,
            .files = ItemJob::Files::Changed,
            .thread = ItemJob::Thread::Main,
            .notification = Notify::CatalogTextChanged,
            .mostOneByOne = 9},
        setCreationDate<date>);
}

constexpr auto exifDate = &VextalItem::EXIFCrDate;
constexpr auto xmpDate = &VextalItem::iptcDate;

const ItemCommand refreshRows[] = {
    {"updateMetadata", Text::MenuUpdateMetadata, metadataOfFiles, any<VXMetadataUpdater::canUpdateItem>,
        syncMetadataForItems},
    {"setCRDateFromEXIF", Text::MenuCreationDateFromExif, metadataOfFiles, any<hasDate<exifDate>>,
        setCreationDateFromMetadata<exifDate>, any<takesCreationDate>},
    {"setCRDateFromXMP", Text::MenuCreationDateFromXmp, metadataOfFiles, any<hasDate<xmpDate>>,
        setCreationDateFromMetadata<xmpDate>, any<takesCreationDate>},
};
}

std::span<const ItemCommand> refreshCommands()
{
    return refreshRows;
}
