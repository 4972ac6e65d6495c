#pragma once

#include "catalog/items/itemref.h"

#include <QString>

// One step of an order. Texts are compared in natural order, everything else by its number; items without
// the value come first.
struct SortDescriptor {
    enum Source : quint8 {
        Value, // `key` names an ItemGetter; an unknown name orders nothing
        LiteralValue, // the same, but texts are compared character by character
        Annotation, // `key` names an annotation field
    };

    QString key;
    bool ascending = true;
    Source source = Value;

    bool operator==(const SortDescriptor &) const = default;
};
// The first that tells two items apart decides; items that none does keep their order. Empty: unsorted.
using SortDescriptors = QList<SortDescriptor>;

// Puts the folders of catalogs before their files, when people want that ("sortFoldersTogether").
SortDescriptors withFoldersTogether(SortDescriptors order);
QString sortSelectorString(const SortDescriptors &order); // the first key but that of the folders

// Reads each value once, and works on all cores when the list is long. The caller waits.
void sortItems(ItemList &items, const SortDescriptors &order);

// For keeping a sorted list sorted. A new item goes behind those that are equal to it.
int compareItems(const VextalItem &a, const VextalItem &b, const SortDescriptors &order);
qsizetype sortedPlace(const ItemList &sorted, const VextalItem &item, const SortDescriptors &order);
void mergeItems(ItemList &sorted, ItemList more, const SortDescriptors &order); // `more` in any order
