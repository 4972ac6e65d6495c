#pragma once

#include <QList>
#include <QString>

// Searches photos for what they show, using the pictures stored in the catalogs. Each picture is analyzed
// only once, because the catalog keeps the result. Call these on the main thread.

// Shows photos with faces as the found items.
void dbFindFacesForCatalogItems(quint32 catalog);

// Finds photos with a tag that contains the text and has at least this probability, from 0 to 1. Shows them
// as the found items or, if `album` isn't empty, adds them to the album of that name, which is created if
// necessary.
void dbFindAutoKeywordsForCatalogs(
    const QList<quint32> &catalogs, const QString &text, const QString &album, double probability);

// True if the search above would match these tags, as stored in a catalog.
bool dbCatItemHasPossibleAutoTag(const QString &storedTags, const QString &text, double probability);
