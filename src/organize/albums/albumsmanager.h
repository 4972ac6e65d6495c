#pragma once

#include "catalog/filetrees/filetree.h"
#include "catalog/hooks/albums.h"
#include "organize/albums/albumcontent.h"

class VextalItem;
struct CountedText;

// Manages the albums of the database: their items, the order of the items, and the target album that people
// can add to with a single key. References are updated when items are renamed, moved or deleted, even in
// albums that aren't open. Such updates are collected, and saved and announced once per turn of the event
// loop.
//
// Changes made by people are saved immediately, and reverted if that fails. The result tells why.
class VXAlbumsManager : public FileTree, public Albums {
public:
    VXAlbumsManager();
    ~VXAlbumsManager() override;
    static VXAlbumsManager *sharedManager(); // null if there is none

    Result newAlbum(const QString &name, quint32 group, const ItemList &items, pmrToken *added);
    // Adds files, folders and search results, each once, before the given item of the album or at the end.
    // People can undo this and the next two functions.
    Result addItems(const ItemList &items, quint32 album, const VextalItem *before = nullptr);
    Result moveItems(const ItemList &items, quint32 album, const VextalItem *before);
    Result removeItems(const ItemList &items, quint32 album);
    static bool canHold(const VextalItem &item);
    ItemList completeAlbumList();

    quint32 targetAlbum() const { return find(tokenOfFile(m_target)) ? m_target : 0; } // 0 if there is none
    void setTargetAlbum(quint32 album);
    Result addItemsToTargetAlbum(const ItemList &items);

    // Call this after another version of a catalog has taken its place, with a new ID.
    void catalogWasReplaced(FormerVersion &former, quint32 catalog);

    // Writes the albums that contain an item to the item's file, as paths of names separated by "|".
    static Result writeAlbumList(const QStringList &albums, VextalItem &item);

    quint32 findAlbumByName(const QString &name) override { return findFile(name); }
    Result albumAtTop(const QString &name, quint32 *album) override;
    Result addToAlbum(quint32 album, quint32 catalog, const std::vector<quint32> &items) override;
    void itemsWillChange(quint32 catalog) override;
    References referencesTo(quint32 catalog, const QSet<quint32> &items) override;
    QSet<quint32> catalogsToFollow() override;
    void itemsWillMerge(quint32 catalog, const References &references) override;
    void itemsHaveMerged(quint32 catalog) override;
    void filesAreGone(quint32 catalog, const QSet<quint32> &items) override;
    void filesAreBack(quint32 formerCatalog, quint32 catalog, const References &references) override;
    std::function<void()> placesOf(quint32 catalog, const std::vector<quint32> &items) override;
    QMultiHash<quint32, QString> albumsByItem(quint32 catalog) override;
    void addToAlbumGroups(quint32 catalog, quint32 item, const QStringList &albums) override;
    void addToAlbums(const QMap<QString, ItemList> &items) override;
    void saveNow() override;
    Sort storedSort(quint32 album) override;
    void storeSort(quint32 album, const Sort &sort) override;

    ItemList itemsIn(const ItemRef &album) override;
    std::optional<int> badge(const pmrToken &item) override;
    QString mark(const pmrToken &item) override;
    bool isIncomplete(const pmrToken &item) override;
    quint64 missingItems(const pmrToken &item) override;

private:
    QString baseFolder(bool create) override;
    bool isReadable(const QByteArray &text) const override;
    void willLoad() override;
    void hasLoaded() override;
    void wasForgotten(const Entry &entry) override;
    void fileHasChanged(const Entry &entry) override;
    bool isVersionOf(quint32 album, const QString &path) const override;

    AlbumContent &content(quint32 album); // reads the file on the first call
    Result readUnlessWhole(quint32 album);
    using Edit = std::function<bool(AlbumContent &)>;
    struct Change;
    // Events are handled while a panel is open, so an update can give new IDs to items that the caller holds.
    enum class Panel { Never, IfLong };
    Result change(quint32 album, const Edit &edit, const std::vector<pmrToken> &chosen = {},
        Panel panel = Panel::Never);
    // Any thread.
    static Result carryOut(Change &change, const Edit &edit, const std::vector<pmrToken> &chosen);
    void take(Change &change);
    void finishChange();
    Result save(quint32 album);

    struct Places;
    quint32 albumOf(const Places &places) const; // 0 if it was deleted
    static std::vector<pmrToken> tokensOf(const ItemList &items);
    Result awaitTurn(OwnTurn &turn, const ItemList &items, Panel panel);
    using EditOfItems = std::function<bool(AlbumContent &, const std::vector<pmrToken> &items)>;
    Result changeAsStep(const ItemList &items, quint32 album, const CountedText &name,
        const EditOfItems &edit, Panel panel = Panel::IfLong);
    Result add(const ItemList &items, quint32 album, const VextalItem *before, Panel panel);
    void takeBack(const Places &before, const CountedText &name);
    void rememberTarget();

    void observeItems();
    void catchUpSoon();
    void catchUp();
    void followFinishedUpdates();
    void readAgain(quint32 catalog); // the albums that refer to the catalog
    void editAlbumsWith(quint32 catalog, const Edit &edit);
    Result takeTurn(OwnTurn &turn);
    void saveUnsaved();
    bool findItemsOf(quint32 catalog); // in all albums; false if no album refers to the catalog
    void catalogWillUpdate(quint32 catalog);
    void catalogUpdated(quint32 catalog);
    void catalogUpdateFailed(quint32 catalog);
    void catalogHasComeOrGone(quint32 catalog);
    Result addToAlbumAt(const QString &albumPath, const ItemList &items);

    QHash<quint32, AlbumContent> m_contents;
    // Set while a large album is being changed behind a panel. Waits for the end, and takes over the result.
    std::function<void()> m_finishChange;
    QSet<quint32> m_unsaved; // albums that have followed their items, but couldn't be saved
    bool m_hasWaited = false; // in vain, for another computer that keeps its turn
    quint32 m_target = 0; // stays the same if the album is deleted, because people can undo that

    // Changes collected since the last turn of the event loop.
    bool m_willCatchUp = false;
    QMap<quint32, ItemsFollowed> m_followed; // the key is the catalog
    QMap<QString, ItemList> m_arrived; // the key is the path of the album

    FormerVersions m_former; // of catalogs whose updates are being saved
};
