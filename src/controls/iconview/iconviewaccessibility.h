#pragma once

class QSRIconView;

// The icon grid as screen readers see it: a list of items with their names, and their annotations as
// description. An item gets an object only when somebody asks for it.
namespace IconViewAccessibility {
void install();
void itemsChanged(QSRIconView &view);
void selectionChanged(QSRIconView &view);
}
