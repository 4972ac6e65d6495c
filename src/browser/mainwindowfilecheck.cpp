// How the main window shows the files that failed a file check.
#include "browser/mainwindowcontroller.h"

#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "core/base/notifications.h"
#include "organize/filecheck/filecheckresults.h"

void VXMainWindowController::followFileChecks()
{
    const VXFileCheckResultManager &checks = VXFileCheckResultManager::singleton();
    const auto showsResults = [this] {
        return rootItem() && rootItem()->itemClass() == ItemClass::FileCheckResults;
    };
    Notifications &center = Notifications::center();
    center.observe(Notify::NewFileCheckResult, this, [this, &checks, showsResults] {
        if (!showsResults()) {
            setNewRootItem(checks.results());
            setCurrentViewStyle(VXViewStyle::List);
        } else if (rootItem()->subNodes().size() < checks.items().size()) {
            rootItem()->appendNewSubNodes();
            itemView()->appendItems(true);
            showStatus();
        }
    });
    center.observe(Notify::FileCheckResultsDropped, this, [this, showsResults] {
        if (!showsResults())
            return;
        rootItem()->removeSubNodes();
        itemView()->reloadData();
        showStatus();
    });
}
