/*
 * Adds checkable entries that exclude each other, because they share one action group per menu.
 */
#include "controls/commands/menuchoice.h"

#include <QActionGroup>
#include <QMenu>

QAction *addChoice(QMenu *menu, const QString &title, bool isChosen, std::function<void()> choose)
{
    // The first call creates the group as a child of the menu, where later calls find it.
    auto *choices = menu->findChild<QActionGroup *>({}, Qt::FindDirectChildrenOnly);
    QAction *entry = menu->addAction(QString(title).replace('&', "&&"), menu, std::move(choose));
    entry->setActionGroup(choices ? choices : new QActionGroup(menu));
    entry->setCheckable(true);
    entry->setChecked(isChosen);
    return entry;
}
