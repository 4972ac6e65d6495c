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

// Later, since a search takes a while, and the caller has more to do after changing the root.
void VXMainWindowController::runSmartFolderSoon()
{
    if (!showsSmartFolder())
        return;
    RunLoop::after(0, this, [this, chosen = rootItem()] {
        if (rootItem() == chosen && !findEditorVisible())
            runSmartFolderQuery();
    });
}

// Searches in the same way as the editor, which ignores conditions without a text.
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
