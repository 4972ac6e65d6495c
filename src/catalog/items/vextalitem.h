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

// What exifTag() answers beside the texts of the record (ExifText).
namespace ExifTag {
enum Code : int { LensName = 128, Day, Month, Year, Hour, Minute };
}

// What numberForType() answers. Dates are classic seconds, -1 for an item that has none.
namespace NumberType {
enum Code : int { Size = 1, Duration, Created, Modified };
}

// Declared here so that this header, which all include, needs none of the records.
namespace ExifText {
enum Code : int;
}
namespace Id3Text {
enum Code : int;
}
namespace IptcText {
enum Code : int;
}

// Everything that people can select: a file or folder in a catalog, a catalog, a catalog folder, a hit.
// It holds a token and its loaded children and nothing else; every value is read when it is asked for.
// Objects are made freely and by the million, so compare them with sameItem(), never by address.
//
// Values may be read on any thread. Children, the parent, edits and whatever may ask for a medium belong to
// the main thread. "None" is a null text, an invalid date or an empty optional.
//
// Other kinds of item are subclasses. Every value here goes by realToken(), so a hit overrides little else;
// a file outside any catalog (DiskItem) overrides storedField() and gets all metadata getters with it.
// Values that differ only by a code have no method each: ask their family (ID3Tag, iptcStringForType,
// exifTag, detailString, stringForType) or ask by name (catalog/items/itemgetters.h).
class VextalItem : public std::enable_shared_from_this<VextalItem> {
public:
    explicit VextalItem(const pmrToken &token, const ItemRef &parent = {});
    VextalItem(const pmrToken &token, const ItemRef &parent, bool isFolder); // asks the catalog nothing
    virtual ~VextalItem();
    VextalItem(const VextalItem &) = delete;

    // Upper floors say once, at start, how the items of their classes (ItemClass) are made from a token.
    using Maker = ItemRef (*)(const pmrToken &token, const ItemRef &parent);
    static void registerKind(quint32 itemClass, Maker maker);

    static ItemRef itemWithPMRToken(const pmrToken &token, const ItemRef &parent = {}); // never null
    static ItemRef itemWithCatalog(quint32 catalog, const ItemRef &parent = {});
    static ItemRef itemWithCatalogFolder(quint32 folder, const ItemRef &parent = {});
    static ItemRef itemWithCatItem(quint32 catalog, quint32 item, const ItemRef &parent = {});
    static ItemRef itemWithFoundSet(quint32 set, const ItemRef &parent = {});
    static ItemRef itemWithFoundItem(quint32 set, quint32 hit, const ItemRef &parent = {});
    static ItemRef itemCreateMetaItem(quint32 itemClass, quint32 baseID = 0, const ItemRef &parent = {});
    static ItemRef itemWithName(const QString &name, quint32 folder, quint32 catalog); // null when not there
    virtual ItemRef copyWithParent(const ItemRef &parent) const; // without the children
    static ItemList deepCopyNoXMPOf(const ItemList &items);

    // Identity
    const pmrToken &token() const { return m_token; }
    quint32 itemClass() const { return m_token.theClass; }
    quint32 itemID() const { return m_token.catID; } // of the catalog, catalog folder or set
    quint32 itemSubID() const { return m_token.catItemID; }
    virtual pmrToken realToken() const; // of what stands behind a hit; else the item's own
    ItemRef realCatItem();
    quint32 catalogID() const; // 0xFFFFFFFF without a catalog
    virtual bool sameItem(const VextalItem &other) const; // by real tokens; null ones by the items' own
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
    virtual bool isRealFinderFoundItem() const { return false; } // a hit of a live search
    virtual bool isFinderVextalItem() const { return false; } // VextalFinderItem
    bool isLooseFile() const { return isRealFinderFoundItem() || isFinderVextalItem(); } // has no catalog
    bool isMetaCatalogItem() const;
    bool canExpand() const { return m_canExpand; } // fixed when the object is made, as itemIsFolder()
    bool itemIsFolder() const { return m_isFolder; }
    virtual bool isFolder() const; // a folder inside a catalog, also behind a hit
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
    virtual std::optional<float> similarity() const; // of a hit

    // What can be done with it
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
    bool canTurn() const; // by the orientation in its file

    // Upwards
    virtual pmrToken parentToken() const;
    ItemRef parentInScope() const; // a new item; null below the database folder
    ItemList parents() const; // from the top, without the database folder
    ItemRef parent() const { return m_parent.lock(); } // where this object is shown; may be gone
    void setParent(const ItemRef &parent) { m_parent = parent; }
    bool isContainedInItem(const VextalItem &catalog) const;

    // Children, loaded at the first question and kept. The item observes nothing: who shows them drops them.
    ItemList subNodes();
    ItemList subNodesFoldersOnly(); // shares the cache: whoever asks first decides what both get
    ItemRef subNodeAtIndex(qsizetype index);
    bool subNodesLoaded() const { return bool(m_subNodes); }
    void setSubNodes(ItemList children);
    void removeSubNodes();
    ItemList reloadSubNodes();
    virtual void appendNewSubNodes(); // of a found set: the hits that came since
    bool containsFolders() const;
    ItemList allFiles() const; // at any depth
    static ItemList allCatalogsOfCatalogFolder(const ItemRef &folder);
    static ItemList catalogListFromItemList(const ItemList &items);

    // Among the loaded children at any depth, by their own tokens; null when not there. Children that are
    // not loaded are loaded on the way for items of `loadClass`.
    ItemRef findItemByToken(const pmrToken &token, quint32 loadClass = 0);
    ItemRef findItem(const VextalItem &item, quint32 loadClass = 0);
    ItemRef findItemByName(const QString &name, quint32 loadClass = 0);
    ItemRef findParent(const VextalItem &item);
    ItemRef removeItemAndReturnParent(const VextalItem &item);
    int removeChild(const VextalItem &item); // Result::CannotExpand, ChildrenNotLoaded, NoSuchChild
    int addChild(const ItemRef &item); // at its place by name, unless it is there; Result::CannotExpand

    // References that outlive a run
    virtual QString persistentID() const;
    static ItemRef itemWithPersistentID(const QString &id); // null when it names nothing
    QString tavrolindBookmarkString() const;
    struct BookmarkError {
        int code = 0; // Result::BookmarkCatalogNotFound or BookmarkItemNotFound
        QString description;
    };
    static ItemRef VextalItemForTavrolindBookmark(const QString &bookmark, BookmarkError *error = nullptr);
    virtual QString uniqueID() const; // for scripts, in this run
    static QString displayNameFromArray(const ItemList &items);
    Result writePromiseToPath(const QString &path) const; // copies the file; may ask for the medium

    // Names and texts
    virtual QString name() const;
    virtual QString fileName() const; // on disk
    QString nameNoSuffix() const;
    QString fileNameSuffix() const; // in capitals
    virtual QString catalogName() const;
    virtual QString stringForType(StringType::Code type) const;
    QString comment() const;
    QString filekind() const { return stringForType(StringType::Kind); }
    QString mediaInfo() const { return stringForType(StringType::MediaInfo); }
    QString label() const { return stringForType(StringType::Label); }
    QString fileCheckMD5() const { return stringForType(StringType::Checksum); }
    QString fileCheckBEXT() const;
    virtual QString objectInfoString() const;
    virtual int currentLabelIndex() const; // 0 to 15
    QColor labelColor() const;

    // Paths of the file. While its disk is away, they are null, and a command may ask people for the disk
    // with POSIXPath(). Never do that in a loop over items: use POSIXPathIfOnline(), which asks nobody.
    QString POSIXPath() const;
    QString POSIXPathIfOnline() const;
    // Of a catalog or catalog folder, these two are where its own file or folder is in the database.
    virtual QString realFinderPath(bool mustExist = true) const; // asks nobody
    virtual QString currentPath(bool mount, int *error = nullptr) const; // with `mount`, may ask
    // For people to read, also while the disk is away: "Disk/folder/name" and "Catalog:folder:name".
    QString itemPathInCatalog() const { return pathInCatalog(false, true); }
    QString fullItemPath() const;
    QString pathInCatalog(bool leadingSlash, bool addVolumeName) const;
    QString xmpSidecarFilePath() const; // sidecars are found only while the disk is there
    QString phosSidecarFilePath() const;

    // Sizes and dates; dates are civil time in Qt::UTC
    virtual std::optional<quint64> size() const;
    QString sizeInMB() const;
    virtual QDateTime creationDate() const;
    virtual QDateTime modificationDate() const;
    qint64 numberForType(NumberType::Code type) const;

    // Of catalogs and catalog folders
    std::optional<quint64> CATNumFilesFoldersAsNumber() const;
    std::optional<quint64> catNumberOfFiles() const;
    std::optional<quint64> catNumberOfFolders() const;
    std::optional<quint64> CATFreeSpace() const;
    std::optional<quint64> CATVolSize() const;
    QDateTime CATVolModDate() const;
    QDateTime CATLastUpdated() const;
    QString barcode() const;

    // What is stored with a file (ItemField), as copies; null when absent
    virtual QByteArray storedField(ItemField::Code code) const;
    QByteArray getID3DataPtr() const;
    QByteArray getXMPDataPtr() const;
    QByteArray getEXIFDataPtr() const;
    ItemDetails details() const;
    QString detailString(ItemDetail::Code tag) const;

    // Media; numbers are 0 when not known
    std::optional<tmMediaInfo> copyMediaInfoRecord() const;
    quint32 mediaWidth() const;
    quint32 mediaHeight() const;
    quint64 mediaDuration() const;
    double mediaFPS() const;
    QString dimensions() const;
    QString VIDEOSubtitleInfo() const;
    QString VIDEOChaptersString() const;
    QString copyVideoChannelData(const QString &separator) const;
    quint64 mediaSortValue() const; // audio, photos, movies, documents; then by duration or pixels
    int compareMediaInfo(const VextalItem &other) const;

    // Previews and icons; controls/look/itemicons.h makes icons of them
    virtual bool hasPhotoThumbnail() const;
    bool hasPossiblePhotoThumbnail() const; // also the cover of an audio CD for its tracks
    virtual QByteArray photoThumbnailData() const; // JPEG; reads the catalog file
    QImage thumbnail() const; // decodes that, or the cover: better not on the main thread
    QImage customIcon() const; // the picture that people gave a catalog or catalog folder
    virtual QString iconName() const; // icons and badges are drawings of resources/icons; null: none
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
    QStringList keywords() const; // else the tags
    QStringList finderTags() const;
    QString tags() const; // in one line; else the keywords
    int rating() const; // 0 to 5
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
    virtual QString EXIFCaptureDateMillisecondsString() const; // reads the file, while the medium is there
    std::optional<ExifPosition> geotag() const;
    QString GPSValueString() const;
    QStringList xmpCustomFields(QStringList *values = nullptr) const; // the names
    QString customFieldValue(const QString &name) const;
    QStringList Annotations() const; // names: the item's own, then the other ones of the database
    QVariantMap metaDataDictWithXMP(bool xmp, bool addEXIFDate, bool addGPS) const;

    // Edits. They announce what they changed and show no failure: whoever asked for them tells people.
    // Metadata is changed by changeItem() and changeItems() (catalog/items/itemchange.h).
    Result renameTo(const QString &name); // the file too, when people have chosen that
    virtual Result renameTo(const QString &name, bool renameFile);
    virtual Result setString(const QString &text, StringType::Code type);
    Result setComment(const QString &text) { return setString(text, StringType::Comment); }
    Result setContentString(const QString &text);
    virtual Result setLabelIndex(int label); // its name goes into the file, when people have chosen that
    Result setBatchXMPAndMetadata(const QString &preset);
    Result setMetaDataFromDict(const QVariantMap &values); // of metaDataDictWithXMP()
    virtual void reloadMetadataFromFile() { } // after a change, by what knows nothing but its file
    // What has a file in the database, such as a catalog or an album, goes to the Trash: `trashed` says
    // where.
    virtual Result pleaseDelete(TrashedItem *trashed = nullptr);
    [[nodiscard]] bool moveToNewFolder(quint32 folder, bool copySidecarFiles);

protected:
    // New items with this one as their parent. Empty: not now, so the next question tries again.
    virtual std::optional<ItemList> loadSubNodes();
    ItemList *loadedSubNodes() { return m_subNodes.get(); } // null while they are not loaded
    void setCanExpand(bool can) { m_canExpand = can; }

private:
    const pmrToken m_token;
    bool m_canExpand;
    const bool m_isFolder;
    std::weak_ptr<VextalItem> m_parent;
    std::unique_ptr<ItemList> m_subNodes;
};
