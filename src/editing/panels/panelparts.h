#pragma once

#include "catalog/items/itemref.h"

#include <functional>
#include <optional>

class QDialog;
class QLayout;
class QPushButton;
class QVBoxLayout;

// What the dialogs of metadata editing have in common.

// Whose values are edited: one item with its icon, or a number of them.
QLayout *headingOf(const ItemList &items, const QString &sentence);
// Below all else; Return presses the one that goes ahead.
QPushButton *addDialogButtons(QDialog &dialog, QVBoxLayout *column, const QString &goAhead);

// The value that all items have; nullopt when they differ.
std::optional<QString> commonText(
    const ItemList &items, const std::function<QString(const VextalItem &)> &value);
