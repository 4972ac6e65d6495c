/*
 * Gives the metadata dialogs a common heading and button row, and finds out whether items agree on
 * a value. The functions keep no state, but headingOf() and commonText() need a list with at least
 * one item.
 */
#include "editing/panels/panelparts.h"

#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/itemicons.h"
#include "editing/panels/panels.texts.h"

#include <QBoxLayout>
#include <QDialog>
#include <QPushButton>

QLayout *headingOf(const ItemList &items, const QString &sentence)
{
    // The icon is the first item's, even if the heading shows a number.
    const QString name = items.size() == 1 ? items.first()->name() : Text::NumberOfItems(items.size());
    return dialogHeading(iconForItem(*items.first()), name, sentence);
}

QPushButton *addDialogButtons(QDialog &dialog, QVBoxLayout *column, const QString &goAhead)
{
    auto *buttons = new QDialogButtonBox;
    QPushButton *accept = addAcceptAndCancel(buttons, dialog, goAhead);
    column->addWidget(buttons);
    return accept;
}

std::optional<QString> commonText(
    const ItemList &items, const std::function<QString(const VextalItem &)> &value)
{
    const ManyItemReads reads;
    // If all values are empty, the result is an empty text and not nothing, so callers can tell
    // "all empty" from "different".
    const QString first = value(*items.first());
    const bool isCommon =
        std::ranges::all_of(items, [&](const ItemRef &item) { return value(*item) == first; });
    return isCommon ? std::optional(first) : std::nullopt;
}
