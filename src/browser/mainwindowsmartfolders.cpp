// Smart folders as the root of the main window.
#include "browser/mainwindowcontroller.h"
#include "catalog/items/vextalitem.h"
#include "core/base/runloop.h"
#include "search/windows/findparamview.h"

bool VXMainWindowController::showsSmartFolder() const
{
    return rootItem() && rootItem()->isSmartFolder();
}

void VXMainWindowController::editSmartFolder(const ItemRef &smartFolder)
{
    enter(smartFolder);
    setFindEditorVisibility(true);
}

// Later, since a search goes on for a while, and whoever changes the root has more to do.
void VXMainWindowController::runSmartFolderSoon()
{
    if (!showsSmartFolder())
        return;
    RunLoop::after(0, this, [this, chosen = rootItem()] {
        if (rootItem() == chosen && !findEditorVisible())
            runSmartFolderQuery();
    });
}

// As its editor would find: a condition without its text counts for nothing.
void VXMainWindowController::runSmartFolderQuery()
{
    findQueryRecord query = storedQuery().value_or(findQueryRecord());
    if (!query.rows.empty())
        query = VXFindParamViewController(query).currentQuery();
    if (!query.rows.empty())
        return runFind(query, false, false);
    m_findState = FindState::NoConditions;
    showStatus();
}
