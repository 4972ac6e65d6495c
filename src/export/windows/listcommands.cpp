/*
 * Provides the commands for lists, the comments report and barcode labels, and works out what they
 * apply to. For lists, describeExport() and exportItems() both rely on firstToExport(), so the
 * command is enabled under the same condition that running it needs. The kind of that first item
 * then selects the exporter, even if the selection is mixed.
 */
#include "export/windows/listcommands.h"

#include "catalog/items/realitem.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "export/windows/barcodes.texts.h"
#include "export/windows/barcodewindow.h"
#include "export/windows/listexports.h"
#include "export/windows/lists.texts.h"
#include "export/windows/reportgenerator.h"
#include "export/windows/windows.texts.h"

namespace {
bool isOfFoundItems(const VextalItem &item)
{
    return item.isFoundSet() || item.isFoundItem();
}

bool canExport(const VextalItem &item)
{
    // Anything else needs a catalog behind it, which expMultiCats() then exports as a whole.
    return isOfFoundItems(item) || item.isAlbum() || item.isCatalogFolder() || RealItem(item).hasCatalog();
}

bool isWholeCatalog(const VextalItem &item)
{
    return item.isCatalog();
}

bool holdsComments(const VextalItem &item)
{
    return item.isCatalog() || (RealItem(item).isItem() && item.isFolder());
}

// Found items exist only for the smart folder that the window shows.
bool isOtherSmartFolder(const VextalItem &item, const ItemWindow &window)
{
    if (!item.isSmartFolder())
        return false;
    // Without a window or controller nothing is shown, so any smart folder counts as another one.
    const ItemRef shown = window.widget && window.controller ? window.controller->rootSourceItem() : nullptr;
    return !shown || !shown->sameItem(item);
}

// The folder or catalog the window shows, if it can be exported. Used when no exportable item is selected.
ItemRef shownRoot(const ItemRequest &request)
{
    VextalWindowControllerProtocol *window = request.window.widget ? request.window.controller : nullptr;
    const VextalViewControllerProtocol *view = window ? window->theViewController() : nullptr;
    // The root stands in for a selection just while its view has the focus; otherwise the command
    // would act on something people aren't working in.
    const ItemRef root = view && view->isFirstResponder() ? window->rootItem() : nullptr;
    return root && canExport(*root) ? root : nullptr;
}

// The first item that can be exported decides what the command does.
ItemRef firstToExport(const ItemRequest &request)
{
    for (const ItemRef &item : request.sample()) {
        if (canExport(*item) && !isOtherSmartFolder(*item, request.window))
            return item;
    }
    return shownRoot(request);
}

void exportItems(const ItemRequest &request)
{
    // Not checked for null: describeExport() disables the command when there is no such item.
    const ItemRef first = firstToExport(request);
    QWidget *parent = request.window.widget;
    // Found items are exported as the whole set, even if one of them is selected, so no item is
    // passed on. For catalogs, the entire selection goes along, unless the item came from
    // shownRoot() and isn't part of it; then it is exported alone.
    if (isOfFoundItems(*first))
        exportFoundItems(parent);
    else if (first->isAlbum())
        exportAlbum(first, parent);
    else
        expMultiCats(request.items.contains(first) ? request.items : ItemList{first}, parent);
}

void describeExport(const ItemRequest &request, CommandState &state)
{
    state.enabled = bool(firstToExport(request));
}

// The list command needs one suitable item among those selected. The other two work on
// items.first() and depend on one<> to keep them from running without an item.
const ItemCommand listRows[] = {
    {.name = "exportAction",
        .title = Text::MenuExportList,
        .place = MenuPlace(Text::MenuExport),
        .applies = any<canExport>,
        .run = exportItems,
        .describe = describeExport,
        .shortcut = "Ctrl+Shift+E"},
    {"reportComments", Text::MenuCommentsReport, MenuPlace(Text::MenuExport), one<holdsComments>,
        [](const ItemRequest &r) {
            TavReportGenerator::reportCommentsForItemsInFolder(*r.items.first()->realCatItem());
        }},
    {"generateBarcode", Text::MenuBarcodeLabel, MenuPlace(Text::MenuExport), one<isWholeCatalog>,
        [](const ItemRequest &r) { VXBarcoderGUI::singleton().showGUIForCatalog(*r.items.first()); }},
};
}

std::span<const ItemCommand> listCommands()
{
    return listRows;
}
