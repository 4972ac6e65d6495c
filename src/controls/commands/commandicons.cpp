/*
 * Finds the drawing for a command name in a fixed table and returns it as a tinted menu icon.
 * Commands::addTo() falls back on it when the state of a command brings no icon of its own.
 */
#include "controls/commands/commandicons.h"

#include "controls/look/tintedicon.h"

QIcon iconOfCommand(const QString &name)
{
    static constexpr struct {
        const char *command, *drawing;
    } icons[] = {
        {"newCatalogFromFolderAction", "ToolbarButtonPlus"},
        {"updateCatalogsAction", "MenuUpdate"},
        {"updateFolder", "MenuUpdate"},
        {"ejectVolume", "MenuEject"},
        {"printWindow", "MenuPrint"},
        {"undo", "MenuUndo"},
        {"redo", "MenuRedo"},
        {"cut", "MenuCut"},
        {"copy", "MenuCopy"},
        {"paste", "MenuPaste"},
        {"activateQuickFind", "magnifying-glass"},
        {"searchTheseItems", "magnifying-glass"},
        {"activateDisplayFilter", "filter"},
        {"openPreferences", "PaneGeneral"},
        {"goBack", "ToolbarButtonArrowLeft"},
        {"goForward", "ToolbarButtonArrowRight"},
        {"goOneLevelUp", "MenuUp"},
        {"openDocument", "MenuOpen"},
        {"openFiles", "MenuOpen"},
        {"quickLookSelection", "MenuLook"},
        {"vxRevealInFinder", "MenuFolder"},
        {"renameItem", "MenuRename"},
        {"delete", "MenuRemove"},
        {"deleteFromCatalogANDDisk", "MenuTrash"},
    };
    // The name must match exactly, including case. Several commands may share a drawing:
    // "openDocument" and "openFiles" both give "MenuOpen". A name that isn't in the table ends
    // below with a null icon, so a new command works without a row here.
    for (const auto &[command, drawing] : icons) {
        if (name == QLatin1String(command))
            return tintedMenuIcon(drawing);
    }
    return {};
}
