// How the main window shows duplicates and unique files.
#include "browser/browser.texts.h"
#include "browser/itemwindow/windowbars.h"
#include "browser/mainwindowcontroller.h"
#include "browser/navigation/navigationbar.h"
#include "browser/quickfindfield.h"
#include "browser/views/itemviewcontroller.h"
#include "controls/commands/commands.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/notifications.h"
#include "search/duplicates/duplicateitems.h"

bool VXMainWindowController::showsDuplicates() const
{
    return rootItem() && rootItem()->itemClass() == ItemClass::DuplicatesRoot;
}

void VXMainWindowController::followDuplicates()
{
    auto *button = new KVColorButton("ToolbarButtonFindDuplicates", Text::FindDuplicates());
    connect(button, &QToolButton::clicked, this, [] { Commands::run("openFindDuplicates"); });
    toolbar()->addAtEnd(button);

    const DuplicateItems &duplicates = DuplicateItems::singleton();
    const auto show = [this, &duplicates] {
        if (!showsDuplicates())
            return setNewRootItem(duplicates.root());
        rootItem()->removeSubNodes();
        itemView()->reloadData();
        showStatus();
    };
    Notifications &center = Notifications::center();
    center.observe(Notify::DuplicatesStart, this, [this, show] {
        m_duplicatesSoFar = 0;
        m_duplicatesAreOld = false;
        m_quickFind->clear();
        navigationBarController()->beginResults();
        show();
    });
    center.observe(Notify::DuplicatesNew, this, [this](const quint64 &count) {
        m_duplicatesSoFar = count;
        showStatus();
    });
    center.observe(Notify::DuplicatesDone, this, [this, show] {
        m_duplicatesSoFar.reset();
        show();
        itemView()->makeFirstResponder();
    });
    center.observe(Notify::DuplicatesChanged, this, [this] {
        m_duplicatesAreOld = true;
        if (!showsDuplicates())
            return;
        itemView()->reloadChildren();
        showStatus();
    });
}

EmptyState VXMainWindowController::emptyStateOfDuplicates() const
{
    if (m_duplicatesSoFar)
        return {"Duplicates", Text::Searching()};
    const EmptyState::Button again = {Text::FindDuplicatesAgain(), "openFindDuplicates"};
    if (m_duplicatesAreOld)
        return {"Duplicates", Text::DuplicatesAreOld(), Text::SearchForDuplicatesAgain(), {again}};
    return {"Duplicates", Text::NothingFound(), {}, {again}};
}
