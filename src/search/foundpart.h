#pragma once

#include "search/rowmatcher.h"

// One hit of a search.
struct FoundHit {
    enum Kind : quint8 { Item, Catalog, Removed };

    ItemRecord record; // as the item was when it was found; of a catalogue its size, dates and label
    quint32 catalog = 0;
    quint32 nameStart = 0;
    float similarity = 0; // only of a search by likeness
    Kind kind = Item;
};

// Hits that were found in a row, with their names in one piece: what a worker collects and hands over at
// once.
struct FoundPart {
    std::vector<FoundHit> hits;
    QByteArray names; // UTF-8

    void add(const FindItem &item, float similarity = 0);
    void add(const CatalogContents &catalog); // the catalogue itself
    QByteArrayView nameOf(size_t hit) const;

private:
    void add(FoundHit &&hit, QByteArrayView name, TextEncoding encoding);
};
