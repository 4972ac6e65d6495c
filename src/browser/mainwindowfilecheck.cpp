// How the main window shows the files that failed a file check.
#include "browser/mainwindowcontroller.h"

#include "browser/navigation/navigationbar.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "core/base/notifications.h"
#include "organize/filecheck/filecheckresults.h"

// Keeps the list of file check results up to date in the main window while checks run. The first
// result makes the results the root, and later ones only append what the list lacks. When results
// are dropped, the list is emptied, but only if it is the one on show.
void VXMainWindowController::followFileChecks()
{
    const VXFileCheckResultManager &checks = VXFileCheckResultManager::singleton();
    const auto showsResults = [this] {
        return rootItem() && rootItem()->itemClass() == ItemClass::FileCheckResults;
    };
    Notifications &center = Notifications::center();
    center.observe(Notify::NewFileCheckResult, this, [this, &checks, showsResults] {
        if (!showsResults()) {
            navigationBarController()->beginResults();
            setNewRootItem(checks.results());
        } else if (rootItem()->subNodes().size() < checks.items().size()) {
            // With 5 rows and 7 results this adds the missing ones; with equal numbers nothing is
            // left to append.
            rootItem()->appendNewSubNodes();
            itemView()->appendItems(true);
            showStatus();
        }
        itemView()->makeFirstResponder(); // in the library, a click on the catalog would rename it
    });
    center.observe(Notify::FileCheckResultsDropped, this, [this, showsResults] {
        if (!showsResults())
            return;
        navigationBarController()->beginResults();
        rootItem()->removeSubNodes();
        itemView()->reloadData();
        showStatus();
    });
}
