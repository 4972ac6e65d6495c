#pragma once

#include "catalog/contents/itemvalues.h"
#include "catalog/media/mediainfo.h"
#include "catalog/records/itemdetails.h"

#include <optional>

struct cgSimpleResult;
struct exifDataRecord;
struct iptcFullData;

// What the readers found out about one file. Readers run one after the other and add to the result.
// commitItem() stores it only at the end, so nothing is stored twice even if several readers find it.
struct ReaderResult {
    ItemValues values; // by ItemField, except for mediaInfo and details
    std::optional<tmMediaInfo> mediaInfo; // the last reader's
    ItemDetails details; // the last reader's
    QByteArray thumbnail; // JPEG
    QByteArray audioPreview;
    // From the previous version; new blocks replace those of the same type.
    std::vector<BLOBReaderRef::Entry> keptBlocks;
    QString catalogSets; // one per line
    QString labelName; // the name in the file
    int label = 0; // 1 to 15; 0: none found
    bool hasLastTexts = false; // see KnownTexts::follow()
    // For folders that people see as a single document.
    bool isDocument = false;
    quint64 documentSize = 0;

    // If several readers have the same field, the first one wins. Empty values are ignored.
    void add(quint32 field, const QByteArray &value);
    void addText(const QString &excerpt);
    void add(const exifDataRecord &exif); // capture date, exposure bias and lens go to `details`
    void add(const iptcFullData &iptc); // adds its label and catalog sets if the preferences allow it
    // Adds everything that Glintwick or a reader for single files found. Its media information and details
    // replace existing ones.
    void add(const cgSimpleResult &found);
    void addCatalogSets(const QString &sets);
    void addLabel(const QString &name);
    void setLabelOf(ItemRecord &record) const; // does nothing if the file has no label

    bool hasThumbnail() const;
    ItemValues allValues() const; // in the form of the field store
};

quint32 flagsOfValues(const ItemValues &values); // the ItemFlags for the values that an item has
bool hasMediaInfo(const ReaderResult &result); // true if there is more than the type
bool hasMediaInfoOrThumbnail(const ReaderResult &result);
bool hasExcerpt(const ReaderResult &result);

// A catalog that is being built.
struct CatalogBuild {
    ItemData data;
    std::unique_ptr<BLOBWriterRef> blocks;
    flexDynArray catalogSets; // texts of type 0 by item ID
    // The version that is being updated. The blocks writer keeps its file open from the beginning.
    const ItemData *previous = nullptr;
    QString previousFile;
    // The error that kept a thumbnail or preview from being stored. After that, no more are stored, and the
    // scan stops reading them.
    int blockError = 0;
    bool wasFromList = false; // the previous version; see isFromList()
    std::vector<quint32> withLastTexts; // the items whose files have lost their texts
};

// Writes an item with everything found about it, each thing only once. Items must come in the order of their
// IDs. If a thumbnail or preview cannot be stored, the item is still written; in a new catalog, the next
// update reads the file again.
int commitItem(ItemRecord record, const ReaderResult &found, CatalogBuild &build);
