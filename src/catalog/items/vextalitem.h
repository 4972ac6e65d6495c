#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/fieldcodes.h"
#include "catalog/records/stringtypes.h"
#include "catalog/storage/token.h"
#include "core/base/results.h"

#include <QDateTime>
#include <QStringList>
#include <QVariantMap>
#include <optional>

class ItemDetails;
class QColor;
class QImage;
struct ExifPosition;
struct ItemChange;
struct TrashedItem;
struct tmMediaInfo;

// What exifTag() can return in addition to the texts of the record (ExifText).
namespace ExifTag {
enum Code : int { LensName = 128, Day, Month, Year, Hour, Minute };
}

// What numberForType() can return. Dates are in classic seconds, or -1 if the item has none.
namespace NumberType {
enum Code : int { Size = 1, Duration, Created, Modified };
}

// Declared here so that this header, which is included everywhere, doesn't need the headers of the records.
namespace ExifText {
enum Code : int;
}
namespace Id3Text {
enum Code : int;
}
namespace IptcText {
enum Code : int;
}

// Anything that people can select: a file or folder in a catalog, a catalog, a catalog folder, or a search
// result (a hit). It contains only a token and its loaded children; all values are read when needed. There
// can be millions of these objects, and several for the same item, so compare them with sameItem(), not by
// address.
//
// Any thread may read values. Use children, parents, edits and anything that may ask for a medium only on the
// main thread. A missing value is a null text, an invalid date or an empty optional.
//
// Other kinds of items are subclasses. All functions here use realToken(), so hits override little else. A
// file that isn't in a catalog (DiskItem) overrides storedField(), which is enough for all metadata. There is
// no separate function for values that differ only by a code: use ID3Tag(), iptcStringForType(), exifTag(),
// detailString() or stringForType(), or get values by name (catalog/items/itemgetters.h).
class VextalItem : public std::enable_shared_from_this<VextalItem> {
public:
    explicit VextalItem(const pmrToken &token, const ItemRef &parent = {});
    VextalItem(const pmrToken &token, const ItemRef &parent, bool isFolder); // doesn't look at the catalog
    virtual ~VextalItem();
    VextalItem(const VextalItem &) = delete;

    // Higher floors call this at startup to register how the items of their classes (ItemClass) are created
    // from a token.
    using Maker = ItemRef (*)(const pmrToken &token, const ItemRef &parent);
    static void registerKind(quint32 itemClass, Maker maker);

    static ItemRef itemWithPMRToken(const pmrToken &token, const ItemRef &parent = {}); // never null
    static ItemRef itemWithCatalog(quint32 catalog, const ItemRef &parent = {});
    static ItemRef itemWithCatalogFolder(quint32 folder, const ItemRef &parent = {});
    static ItemRef itemWithCatItem(quint32 catalog, quint32 item, const ItemRef &parent = {});
    static ItemRef itemWithFoundSet(quint32 set, const ItemRef &parent = {});
    static ItemRef itemWithFoundItem(quint32 set, quint32 hit, const ItemRef &parent = {});
    static ItemRef itemCreateMetaItem(quint32 itemClass, quint32 baseID = 0, const ItemRef &parent = {});
    // Null if there is none.
    static ItemRef itemWithName(const QString &name, quint32 folder, quint32 catalog);
    virtual ItemRef copyWithParent(const ItemRef &parent) const; // without the children
    static ItemList deepCopyNoXMPOf(const ItemList &items);

    // Identity
    const pmrToken &token() const { return m_token; }
    quint32 itemClass() const { return m_token.theClass; }
    quint32 itemID() const { return m_token.catID; } // the ID of its catalog, catalog folder or set
    quint32 itemSubID() const { return m_token.catItemID; }
    virtual pmrToken realToken() const; // for a hit, the token of the item it found; otherwise its own
    ItemRef realCatItem();
    quint32 catalogID() const; // 0xFFFFFFFF if it has no catalog
    // Compares real tokens; if these are null, the items' own tokens.
    virtual bool sameItem(const VextalItem &other) const;
    int compareCatIDs(const VextalItem &other) const;
    virtual QString description() const; // for logs

    // Kinds
    bool isCatalog() const { return itemClass() == ItemClass::Catalog; }
    bool isCatalogFolder() const { return itemClass() == ItemClass::CatalogFolder; }
    bool isCatalogItem() const { return itemClass() == ItemClass::Item; }
    bool isFoundItem() const { return itemClass() == ItemClass::FoundItem; }
    bool isAlbum() const { return itemClass() == ItemClass::Album; }
    bool isAlbumGroup() const { return itemClass() == ItemClass::AlbumGroup; }
    bool isSmartFolder() const { return itemClass() == ItemClass::SmartFolder; }
    bool isSmartFolderGroup() const { return itemClass() == ItemClass::SmartFolderGroup; }
    bool isFoundSet() const { return isSmartFolder() || itemClass() == ItemClass::FoundSet; }
    bool isFoundCatalogItem() const;
    bool isFoundCatalog() const;
    virtual bool isRealFinderFoundItem() const { return false; } // a hit of a live search on disks
    virtual bool isFinderVextalItem() const { return false; } // true for VextalFinderItem
    // A file that isn't in a catalog.
    bool isLooseFile() const { return isRealFinderFoundItem() || isFinderVextalItem(); }
    bool isMetaCatalogItem() const;
    bool canExpand() const { return m_canExpand; } // set when the object is created, like itemIsFolder()
    bool itemIsFolder() const { return m_isFolder; }
    virtual bool isFolder() const; // a folder inside a catalog, or a hit for one
    virtual bool isPackage() const;
    bool isPhoto() const;
    bool isSong() const;
    bool isMovie() const;
    bool isAudioCD() const;
    bool isAudioTrack() const;
    bool isOnBackblaze() const;
    bool isOnDropbox() const;
    bool isInHedgeCanister() const;
    bool fileIsInsideArchive() const;
    bool hasEXIF() const;
    bool hasGeotag() const;
    bool hasIPTC() const;
    bool hasID3() const;
    bool hasKeywordsOrTags() const;
    bool hasMediaInfo() const;
    virtual std::optional<float> similarity() const; // only for hits

    // What can be done with the item
    virtual bool isEditable() const;
    virtual bool allowsLabel() const;
    virtual bool canDelete() const;
    virtual bool canRevealInFinder() const;
    virtual bool isOnlineNow() const;
    virtual bool isWriteProtected() const;
    bool canExportPhoto() const;
    bool canXMP() const;
    bool canHaveRating() const;
    bool canSetGeotag() const;
    bool canTurn() const; // by changing the orientation in its file

    // Parents
    virtual pmrToken parentToken() const;
    ItemRef parentInScope() const; // creates a new item; null at the top of the database folder
    ItemList parents() const; // starting from the top, without the database folder
    ItemRef parent() const { return m_parent.lock(); } // the item that shows this one; null if it's gone
    void setParent(const ItemRef &parent) { m_parent = parent; }
    bool isContainedInItem(const VextalItem &catalog) const;

    // Children, for views. They are loaded when first needed and then kept. Items don't notice changes, so
    // whoever shows the children must remove them when they are out of date. Everything else, such as
    // commands and exports, uses contentsOf() (catalog/items/containers.h).
    ItemList subNodes();
    ItemList subNodesFoldersOnly(); // doesn't keep what it reads from a catalog
    ItemRef subNodeAtIndex(qsizetype index);
    bool subNodesLoaded() const { return bool(m_subNodes); }
    void setSubNodes(ItemList children);
    void removeSubNodes();
    ItemList reloadSubNodes();
    virtual void appendNewSubNodes(); // for a found set: adds new hits
    bool containsFolders() const;
    ItemList allFiles() const; // at any depth
    static ItemList allCatalogsOfCatalogFolder(const ItemRef &folder);
    static ItemList catalogListFromItemList(const ItemList &items);

    // These search the loaded children at any depth, by their own tokens; null if not found. Items of
    // `loadClass` load their children if necessary.
    ItemRef findItemByToken(const pmrToken &token, quint32 loadClass = 0);
    ItemRef findItem(const VextalItem &item, quint32 loadClass = 0);
    ItemRef findItemByName(const QString &name, quint32 loadClass = 0);
    ItemRef findParent(const VextalItem &item);
    ItemRef removeItemAndReturnParent(const VextalItem &item);
    int removeChild(const VextalItem &item); // returns Result::CannotExpand, ChildrenNotLoaded or NoSuchChild
    // Inserts the item by name, unless it's there already. Can return Result::CannotExpand.
    int addChild(const ItemRef &item);

    // References that stay valid after a restart
    virtual QString persistentID() const;
    static ItemRef itemWithPersistentID(const QString &id); // null if there is no such item
    QString tavrolindBookmarkString() const;
    struct BookmarkError {
        int code = 0; // Result::BookmarkCatalogNotFound or BookmarkItemNotFound
        QString description;
    };
    static ItemRef VextalItemForTavrolindBookmark(const QString &bookmark, BookmarkError *error = nullptr);
    virtual QString uniqueID() const; // for scripts; valid until the program quits
    static QString displayNameFromArray(const ItemList &items);
    Result writePromiseToPath(const QString &path) const; // copies the file; may ask for the medium

    // Names and texts
    virtual QString name() const;
    virtual QString fileName() const; // the name on disk
    QString nameNoSuffix() const;
    QString fileNameSuffix() const; // in capital letters
    virtual QString catalogName() const;
    virtual QString stringForType(StringType::Code type) const;
    QString comment() const;
    QString filekind() const { return stringForType(StringType::Kind); }
    QString mediaInfo() const { return stringForType(StringType::MediaInfo); }
    QString label() const { return stringForType(StringType::Label); }
    QString fileCheckMD5() const { return stringForType(StringType::Checksum); }
    QString fileCheckBEXT() const;
    virtual QString objectInfoString() const;
    virtual int currentLabelIndex() const; // from 0 to 15
    QColor labelColor() const;

    // The path of the item's file. Both return null while its disk is away, but POSIXPath() first asks people
    // to insert the disk. Never use that in a loop over items; use POSIXPathIfOnline(), which doesn't ask.
    QString POSIXPath() const;
    QString POSIXPathIfOnline() const;
    // For a catalog or catalog folder, these two return the path of its own file or folder in the database.
    virtual QString realFinderPath(bool mustExist = true) const; // never asks people
    virtual QString currentPath(bool mount, int *error = nullptr) const; // may ask people if `mount` is true
    // For showing to people. These also work while the disk is away: "Disk/folder/name" and
    // "Catalog:folder:name".
    QString itemPathInCatalog() const { return pathInCatalog(false, true); }
    QString fullItemPath() const;
    QString pathInCatalog(bool leadingSlash, bool addVolumeName) const;
    QString xmpSidecarFilePath() const; // finds sidecars only while the disk is there
    QString phosSidecarFilePath() const;

    // Sizes and dates; dates are civil time in Qt::UTC
    virtual std::optional<quint64> size() const;
    QString sizeInMB() const;
    virtual QDateTime creationDate() const;
    virtual QDateTime modificationDate() const;
    qint64 numberForType(NumberType::Code type) const;

    // Values of catalogs and catalog folders
    std::optional<quint64> CATNumFilesFoldersAsNumber() const;
    std::optional<quint64> catNumberOfFiles() const;
    std::optional<quint64> catNumberOfFolders() const;
    std::optional<quint64> CATFreeSpace() const;
    std::optional<quint64> CATVolSize() const;
    QDateTime CATVolModDate() const;
    QDateTime CATLastUpdated() const;
    QString barcode() const;

    // Stored fields of a file (ItemField), as copies; null if missing
    virtual QByteArray storedField(ItemField::Code code) const;
    QByteArray getID3DataPtr() const;
    QByteArray getXMPDataPtr() const;
    QByteArray getEXIFDataPtr() const;
    ItemDetails details() const;
    QString detailString(ItemDetail::Code tag) const;

    // Media; numbers are 0 if unknown
    std::optional<tmMediaInfo> copyMediaInfoRecord() const;
    quint32 mediaWidth() const;
    quint32 mediaHeight() const;
    quint64 mediaDuration() const;
    double mediaFPS() const;
    QString dimensions() const;
    QString VIDEOSubtitleInfo() const;
    QString VIDEOChaptersString() const;
    QString copyVideoChannelData(const QString &separator) const;
    // Sorts by audio, photos, videos and documents, then by duration or pixels.
    quint64 mediaSortValue() const;
    int compareMediaInfo(const VextalItem &other) const;

    // Previews and icons; see controls/look/itemicons.h for complete icons
    virtual bool hasPhotoThumbnail() const;
    bool hasPossiblePhotoThumbnail() const; // also true for tracks of an audio CD that has a cover
    virtual QByteArray photoThumbnailData() const; // JPEG, read from the catalog file
    QImage thumbnail() const; // decodes the thumbnail or the cover, which is slow on the main thread
    QImage customIcon() const; // the picture that people have chosen for a catalog or catalog folder
    virtual QString iconName() const; // the name of a drawing in resources/icons; null if there is none
    virtual QString badgeName() const;
    QString secondBadgeName() const;
    bool hasAudioPreview() const;
    QByteArray audioPreview() const;
    bool hasContentExcerpt() const;
    QString contentExcerpt() const;

    // Metadata
    QString ID3Tag(Id3Text::Code tag) const;
    QString ID3DiskNumber() const;
    QString iptcStringForType(IptcText::Code type) const;
    QDateTime iptcDate() const;
    QStringList iptcKeywords() const;
    QStringList xmpHierarchicalKeywordList() const;
    QStringList xmpPersonsArray() const;
    QStringList xmpMixedKeywordsForDisplay() const;
    QStringList keywords() const; // the tags if there are no keywords
    QStringList finderTags() const;
    QString tags() const; // in one line; the keywords if there are no tags
    int rating() const; // from 0 to 5
    bool hasNoRating() const;
    QString starRatingString() const;
    virtual QString exifTag(ExifText::Code field) const;
    virtual QString exifTag(ExifTag::Code field) const;
    QString EXIFSummary() const;
    QDateTime EXIFCrDate() const;
    QString EXIFDateString() const;
    QString EXIFDateNoTimeString() const;
    QString EXIFCaptureDateISO() const;
    QString EXIFCaptureDateSecondsString() const;
    virtual QString EXIFCaptureDateMillisecondsString() const; // reads the file if its medium is available
    std::optional<ExifPosition> geotag() const;
    QString GPSValueString() const;
    QStringList xmpCustomFields(QStringList *values = nullptr) const; // returns the names
    QString customFieldValue(const QString &name) const;
    // The names of all annotations: first those of the item, then the others of the database.
    QStringList Annotations() const;
    QVariantMap metaDataDictWithXMP(bool xmp, bool addEXIFDate, bool addGPS) const;

    // Edits. They post notifications but don't show failures, so callers must tell people. To change
    // metadata, use changeItem() or changeItems() (catalog/changes/itemchange.h).
    Result renameTo(const QString &name); // also renames the file if people have chosen that
    virtual Result renameTo(const QString &name, bool renameFile);
    virtual Result setString(const QString &text, StringType::Code type);
    Result setComment(const QString &text) { return setString(text, StringType::Comment); }
    Result setContentString(const QString &text);
    // Also writes the label's name to the file if people have chosen that.
    virtual Result setLabelIndex(int label);
    Result setBatchXMPAndMetadata(const QString &preset);
    Result setMetaDataFromDict(const QVariantMap &values); // `values` as returned by metaDataDictWithXMP()
    // Called after a change, for items that get all values from their file.
    virtual void reloadMetadataFromFile() { }
    // If the item has its own file in the database, such as a catalog or an album, this moves it to the
    // Trash. `trashed` then says where it is.
    virtual Result pleaseDelete(TrashedItem *trashed = nullptr);
    [[nodiscard]] bool moveToNewFolder(quint32 folder, bool copySidecarFiles);

protected:
    // Creates items with this one as their parent. Returns nothing if that's impossible right now; the next
    // call tries again.
    virtual std::optional<ItemList> loadSubNodes();
    ItemList *loadedSubNodes() { return m_subNodes.get(); } // null if they aren't loaded
    void setCanExpand(bool can) { m_canExpand = can; }
    // For catalogs, albums and everything else that has a label in the library. Only setLabelIndex() calls
    // this, and makes it a step that people can undo.
    virtual Result storeLabel(int label) const;

private:
    const pmrToken m_token;
    bool m_canExpand;
    const bool m_isFolder;
    std::weak_ptr<VextalItem> m_parent;
    std::unique_ptr<ItemList> m_subNodes;
};
