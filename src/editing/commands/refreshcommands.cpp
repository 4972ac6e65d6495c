/*
 * Offers three menu commands as a static table, handed out as a span. One runs the metadata
 * updater over the chosen items as a file job, and the other two turn a date that an item already
 * reports into its creation date. The test that enables a command is also used to filter the
 * request, so a mixed selection is allowed and unsuitable items are dropped before the work
 * starts.
 */
#include "editing/commands/refreshcommands.h"

#include "catalog/changes/itemjob.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/update/metadataupdater.h"
#include "controls/dialogs/dialogs.texts.h"
#include "core/base/notificationnames.h"
#include "editing/commands/commands.texts.h"
#include "editing/commands/creationdates.h"
#include "editing/commands/metadatamenu.h"
#include "editing/panels/panels.texts.h"
#include "typing/typing.texts.h"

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
    // The class is tested first, so the date getter isn't called for anything but real items.
    return item.realToken().theClass == ItemClass::Item && (item.*date)().isValid();
}

template <DateOfItem date>
void setCreationDateFromMetadata(const ItemRequest &request)
{
    // Filter first, because setCreationDates() gets two lists and the date at each position
    // belongs to the item at the same position.
    const ItemList items = thoseThat(hasDate<date>, request.items);
    QList<NewCreationDate> dates;
    for (const ItemRef &item : items) {
        // The clock reading is kept and the zone is dropped: 14:30 at +09:00 becomes 14:30 in this
        // computer's time zone.
        const QDateTime made = (item.get()->*date)();
        // Catalogs store the camera's local time, but files need an absolute time.
        dates << NewCreationDate{QDateTime(made.date(), made.time())};
    }
    setCreationDates(items, dates);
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
