#pragma once

#include "catalog/filetrees/filetree.h"
#include "catalog/hooks/albums.h"
#include "organize/albums/albumcontent.h"

class VextalItem;
struct CountedText;

// Keeps the albums of the database: which items they hold, in which order, and one that is the target of a
// single keystroke. Their references follow what happens to the items, also in albums that nobody has opened.
// What comes one by one, as from cataloguing, is saved and announced once in a turn of the event loop.
//
// Changes by people are saved at once, and taken back when that fails; the result says so.
class VXAlbumsManager : public FileTree, public Albums {
public:
    VXAlbumsManager();
    ~VXAlbumsManager() override;
    static VXAlbumsManager *sharedManager(); // null while there is none

    Result newAlbum(const QString &name, quint32 group, const ItemList &items, pmrToken *added);
    // Files, folders and hits, each once. They come before that item of the album, or at the end. These three
    // can be undone.
    Result addItems(const ItemList &items, quint32 album, const VextalItem *before = nullptr);
    Result moveItems(const ItemList &items, quint32 album, const VextalItem *before);
    Result removeItems(const ItemList &items, quint32 album);
    static bool canHold(const VextalItem &item);
    ItemList completeAlbumList();

    quint32 targetAlbum() const { return m_target; } // 0: none
    void setTargetAlbum(quint32 album);
    Result addItemsToTargetAlbum(const ItemList &items);

    // Says in the item's own file in which albums it is: paths of names joined by "|".
    static Result writeAlbumList(const QStringList &albums, VextalItem &item);

    quint32 findAlbumByName(const QString &name) override { return findFile(name); }
    Result albumAtTop(const QString &name, quint32 *album) override;
    Result addToAlbum(quint32 album, quint32 catalog, const std::vector<quint32> &items) override;
    void itemsWillChange(quint32 catalog) override;
    std::function<void()> placesOf(quint32 catalog, const std::vector<quint32> &items) override;
    void itemRenumbered(quint32 catalog, quint32 oldID, quint32 newID) override;
    void addToAlbumGroups(quint32 catalog, quint32 item, const QStringList &albums) override;
    Sort storedSort(quint32 album) override;
    void storeSort(quint32 album, const Sort &sort) override;

    ItemList itemsIn(const ItemRef &album) override;
    std::optional<int> badge(const pmrToken &item) override;
    QString mark(const pmrToken &item) const override;

private:
    QString baseFolder(bool create) override;
    bool isReadable(const QByteArray &text) const override;
    void willLoad() override;
    void hasLoaded() override;
    void wasForgotten(const Entry &entry) override;
    void fileHasChanged(const Entry &entry) override;

    AlbumContent &content(quint32 album); // read when it is first asked for
    Result readUnlessWhole(quint32 album);
    using Edit = std::function<bool(AlbumContent &)>;
    Result change(quint32 album, const Edit &edit);
    Result save(quint32 album);

    struct Places;
    static std::vector<pmrToken> tokensOf(const ItemList &items);
    Result changeAsStep(const ItemList &items, quint32 album, const CountedText &name, const Edit &edit);
    void takeBack(const Places &before, const CountedText &name);
    void rememberTarget();

    void observeItems();
    void catchUpSoon();
    void catchUp();
    void editAlbumsWith(quint32 catalog, const Edit &edit);
    bool findItemsOf(quint32 catalog); // in all albums; false when none refers to it
    void catalogWillUpdate(quint32 catalog);
    void catalogUpdated(quint32 catalog);
    void catalogHasComeOrGone(quint32 catalog);
    Result addArrived(const QString &albumPath, const ItemList &items);

    QHash<quint32, AlbumContent> m_contents;
    quint32 m_target = 0;

    // Since the last turn of the event loop.
    bool m_willCatchUp = false;
    QMap<quint32, ItemsFollowed> m_followed; // by catalogue
    QMap<QString, ItemList> m_arrived; // by the paths of their albums

    QHash<quint32, ItemData> m_beforeUpdate; // of catalogues that are being updated
};
