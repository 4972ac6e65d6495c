#pragma once

#include "catalog/items/asseen.h"

#include <QDialog>

// Shows a dialog between choosing items and changing them. True when people accept it, and the items are
// still what they were.
[[nodiscard]] inline bool askAbout(const ItemList &items, QDialog &dialog)
{
    return askAbout(items, [&] { return dialog.exec() == QDialog::Accepted; });
}
