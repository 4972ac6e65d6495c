#pragma once

#include "catalog/items/itemref.h"

#include <functional>
#include <optional>

class QDialog;
class QLayout;
class QPushButton;
class QVBoxLayout;

// Helpers shared by the metadata dialogs.

// Shows which items are edited: a single one with its icon, or the number of items.
QLayout *headingOf(const ItemList &items, const QString &sentence);
// Adds buttons at the bottom. Return clicks the `goAhead` button.
QPushButton *addDialogButtons(QDialog &dialog, QVBoxLayout *column, const QString &goAhead);

// Returns the value that all items share, or nothing if they differ.
std::optional<QString> commonText(
    const ItemList &items, const std::function<QString(const VextalItem &)> &value);
