#pragma once

#include "catalog/items/itemref.h"

#include <QString>

class QMenu;

// What the gear of a section offers beside the section's own commands. That of the first one also has what
// concerns the whole inspector.
bool hasSectionCommands(const QString &section, bool isFirst);
void addSectionCommands(QMenu &menu, const QString &section, bool isFirst, const ItemList &items);
