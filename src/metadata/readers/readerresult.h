#pragma once

#include "catalog/contents/itemvalues.h"
#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"

#include <optional>

struct cgSimpleResult;
struct exifDataRecord;
struct iptcFullData;

// What the readers found out about one file. They run one after the other and add to it; nothing is stored
// before commitItem(), so what several readers found never stands in a catalogue twice.
struct ReaderResult {
    ItemValues values; // ItemField, but for mediaInfo and details
    std::optional<tmMediaInfo> mediaInfo; // the last reader's
    ItemDetails details; // the last reader's
    QByteArray thumbnail; // JPEG
    QByteArray audioPreview;
    std::vector<BLOBReaderRef::Entry> keptBlocks; // the previous version's; a new one of their type wins
    QString catalogSets; // one a line
    QString labelName; // as the file has it
    int label = 0; // 1 to 15; 0: none found
    // Of a folder that is one document to people.
    bool isDocument = false;
    quint64 documentSize = 0;

    // The first reader that has such a field wins. Nothing happens without a value.
    void add(quint32 field, const QByteArray &value);
    void addText(const QString &excerpt);
    void add(const exifDataRecord &exif); // its capture date, exposure bias and lens go to the details
    void add(const iptcFullData &iptc); // its label and catalogue sets as the preferences want them
    // All that Glintwick or one of the readers for single files found; media information and details take the
    // place of what was there.
    void add(const cgSimpleResult &found);
    void addCatalogSets(const QString &sets);
    void addLabel(const QString &name);

    bool hasThumbnail() const;
    ItemValues allValues() const; // as they lie in the field store
};

quint32 flagsOfValues(const ItemValues &values); // the ItemFlags that tell which of them an item has
bool hasMediaInfo(const ReaderResult &result); // more than a type
bool hasMediaInfoOrThumbnail(const ReaderResult &result);
bool hasExcerpt(const ReaderResult &result);

// A catalogue in the making.
struct CatalogBuild {
    ItemData data;
    std::unique_ptr<BLOBWriterRef> blocks;
    flexDynArray catalogSets; // texts of type 0, by item ID
    // The version that is being updated; the blocks writer holds its file from the beginning.
    const ItemData *previous = nullptr;
    QString previousFile;
    // Why a thumbnail or preview could not be stored. None is from then on, and the scan reads none.
    int blockError = 0;
};

// Writes an item with everything that was found about it, each thing once. Items come in the order of their
// IDs. A block that cannot be stored is no reason to lose the item; in a new catalogue it is then left for
// the next update to read.
int commitItem(ItemRecord record, const ReaderResult &found, CatalogBuild &build);
