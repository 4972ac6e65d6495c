#pragma once

#include "cataloging/listings/listedcatalog.h"
#include "cataloging/walk/scan.h"

class Progress;

// What became of listed catalogues on their way into the database.
struct ListedOutcome {
    struct Failure {
        QString name;
        int error;
    };
    std::vector<Failure> failures; // a new one stands in the list all the same, and every save tries anew
    std::vector<quint32> catalogs; // those that were saved
    QStringList unchanged; // catalogues that only a whole list may replace
    int thumbnailError = 0; // why some thumbnails are missing
};

// Puts all that have items into the database, in their order, until Cancel. Only a list that was read to its
// end may replace a catalogue that is there (ListedCatalog::setIdentity). Main thread; events are handled.
ListedOutcome addListedVolumes(ListedVolumes &volumes, bool isWhole, Progress &progress);

// For catalogDoAnUpdate(): what was listed takes the place of a catalogue, and what people wrote about its
// items stays with those of the same path. Any thread.
int prepareReplacement(const CatalogRef &old, ListedCatalog &listed, ScanResult &scan);
