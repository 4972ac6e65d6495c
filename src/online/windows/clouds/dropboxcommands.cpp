/*
 * Offers a menu command, from a static table, that asks the Dropbox service for a link to a file
 * on Dropbox.
 */
#include "online/windows/clouds/dropboxcommands.h"

#include "catalog/items/vextalitem.h"
#include "online/windows/clouds/dropbox.texts.h"
#include "online/windows/clouds/dropboxservice.h"

static bool isDropboxFile(const VextalItem &item)
{
    // Folders and items whose token has another class than Item get no link.
    return item.isOnDropbox() && !item.isFolder() && item.realToken().theClass == ItemClass::Item;
}

static const ItemCommand commandsOfDropbox[] = {
    {"getDropboxLink", Text::MenuDropboxLink, MenuPart::Tools, one<isDropboxFile>,
        [](const ItemRequest &request) {
            DropboxService::singleton().getDownloadURLForItem(*request.items.first());
        }},
};

std::span<const ItemCommand> dropboxCommands()
{
    return commandsOfDropbox;
}
