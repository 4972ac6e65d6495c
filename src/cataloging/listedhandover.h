#pragma once

#include "cataloging/listings/listedcatalog.h"
#include "cataloging/walk/scan.h"

class Progress;

// What happened when catalogs made from a list were added to the database.
struct ListedOutcome {
    struct Failure {
        QString name;
        int error;
    };
    std::vector<Failure> failures; // new catalogs are in the list anyway, and every later save tries again
    std::vector<quint32> catalogs; // those that were saved
    QStringList unchanged; // existing catalogs that need a complete list to be replaced
    int thumbnailError = 0; // why some thumbnails are missing
};

// Adds all catalogs that have items to the database, in their order, until people cancel. An existing catalog
// is replaced only if the whole list was read (ListedCatalog::setIdentity). Main thread; handles events.
ListedOutcome addListedVolumes(ListedVolumes &volumes, bool isWhole, Progress &progress);

// Prepares a listed catalog to replace an existing one with catalogDoAnUpdate(). What people wrote about
// items is kept, as by keepWrittenValues(). Any thread.
int prepareReplacement(const CatalogRef &old, ListedCatalog &listed, ScanResult &scan);
