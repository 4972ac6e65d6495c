#pragma once

class EditedItems;
struct ItemChange;

// Writes a rating, a label, keywords or a caption, and tells people about failures. `change` may contain
// nothing else. If the catalog is being updated, what can't be written now follows after that. The label is
// also stored for items without a file, such as catalogs.
void writeQuickChange(const EditedItems &items, const ItemChange &change);
