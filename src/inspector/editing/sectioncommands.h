#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class QMenu;

// Adds general commands to the gear menu of a section, after the section's own. The first section also has
// the commands for the whole inspector.
bool hasSectionCommands(const QString &section, bool isFirst);
void addSectionCommands(QMenu &menu, const QString &section, bool isFirst, const ItemList &items);
