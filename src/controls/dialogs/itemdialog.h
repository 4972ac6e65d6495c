#pragma once

#include "catalog/items/asseen.h"

#include <QDialog>

// Use this when a dialog asks about items before you change or export them. Returns true if people accept the
// dialog and the items are still the same ones.
[[nodiscard]] inline bool askAbout(const ItemList &items, QDialog &dialog, ItemUse use = ItemUse::Changes)
{
    return askAbout(
        items, [&] { return dialog.exec() == QDialog::Accepted; }, use);
}
