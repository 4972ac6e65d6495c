#pragma once

#include "catalog/items/itemref.h"

#include <QString>

// One level of a sort order. Texts are compared in natural order, everything else by number. Items without a
// value come first.
struct SortDescriptor {
    enum Source : quint8 {
        Value, // `key` is the name of an ItemGetter; unknown names are ignored
        LiteralValue, // the same, but compares texts character by character
        Annotation, // `key` is the name of an annotation field
    };

    QString key;
    bool ascending = true;
    Source source = Value;

    bool operator==(const SortDescriptor &) const = default;
};
// The first level in which two items differ decides. Items that are equal in all levels keep their order. If
// this is empty, nothing is sorted.
using SortDescriptors = QList<SortDescriptor>;

// Sorts the folders of catalogs before files if people want that ("sortFoldersTogether").
SortDescriptors withFoldersTogether(SortDescriptors order);
QString sortSelectorString(const SortDescriptors &order); // the first key, ignoring the one for folders

// Reads each value once and uses all cores for long lists. Returns when the list is sorted.
void sortItems(ItemList &items, const SortDescriptors &order);

// These keep a sorted list sorted. New items are inserted after those that are equal.
int compareItems(const VextalItem &a, const VextalItem &b, const SortDescriptors &order);
qsizetype sortedPlace(const ItemList &sorted, const VextalItem &item, const SortDescriptors &order);
// `more` doesn't have to be sorted.
void mergeItems(ItemList &sorted, ItemList more, const SortDescriptors &order);
