#pragma once

#include <QList>
#include <QString>

// Searches for what photos show, in the pictures that the catalogues keep of them. Each picture is looked at
// once: what it shows stays in its catalogue. Main thread.

// Photos with faces become the found items.
void dbFindFacesForCatalogItems(quint32 catalog);

// Photos with a tag that contains the text and is at least so probable, from 0 to 1. They become the found
// items, or come into the album of that name, which is made when there is none.
void dbFindAutoKeywordsForCatalogs(
    const QList<quint32> &catalogs, const QString &text, const QString &album, double probability);

// Whether the tags that a catalogue keeps of a photo would be found so.
bool dbCatItemHasPossibleAutoTag(const QString &storedTags, const QString &text, double probability);
