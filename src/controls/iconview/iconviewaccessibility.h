#pragma once

class QSRIconView;

// What screen readers see of the icon grid: a list of items with their names, and their annotations as
// descriptions. An accessible object for an item is created only when one asks for it.
namespace IconViewAccessibility {
void install();
void itemsChanged(QSRIconView &view);
void selectionChanged(QSRIconView &view);
}
