#pragma once

#include "catalog/database/sharedturn.h"
#include "catalog/filetrees/filevalues.h"
#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "core/base/results.h"
#include "core/text/textid.h"
#include "platform/files/files.h"

#include <QHash>
#include <QObject>
#include <functional>
#include <mutex>

struct TrashedItem;

// What is special about each kind of tree.
struct FileTreeKind {
    quint32 rootClass, groupClass, fileClass; // ItemClass
    const char *extension; // of the files, without the dot
    FileValues values;
    const char *groupIcon, *fileIcon;
    TextID newFile; // the default name for a new file
    bool filesExpand; // files can be expanded to show their items
};

// A tree of folders with files that people manage in the library, such as albums and smart folders. The
// library shows them as FileTreeItems. A subfolder is a group. This class manages names, groups and labels;
// subclasses manage the rest of the files' contents. Other computers can use the same folder, so every change
// starts with the file's current contents, and refresh() finds what others have changed.
//
// IDs start at 1, stay valid until the next load, and are never reused for another item. Group 0 is the base
// folder. All changes post the same notifications as those of catalogs (ItemAdded, ItemRenamed, ItemMoved,
// ItemDeleted). Failures are returned, and callers must tell people about them. Change the tree only on the
// main thread. Any thread may read names, labels and parents.
class FileTree : public QObject {
public:
    struct Entry {
        quint32 id = 0;
        quint32 parent = 0; // its group
        bool isGroup = false;
        QString fileName; // including its extension
        int label = 0;
        platform::FileId file;
    };

    explicit FileTree(const FileTreeKind &kind); // from now on, it manages all items of its classes
    ~FileTree() override;
    static FileTree *of(quint32 itemClass); // null if no tree has such items

    const FileTreeKind &kind() const { return m_kind; }
    void load(); // starts over; called whenever a database was opened
    void refresh();

    // `item` can be the root, a group or a file. If it doesn't exist, these return null, 0 or nothing.
    std::optional<Entry> find(const pmrToken &item) const;
    QString name(const pmrToken &item) const;
    QString path(const pmrToken &item) const;
    pmrToken parent(const pmrToken &item) const;
    ItemList children(const ItemRef &group) const; // sorted by name
    std::vector<Entry> below(quint32 group) const; // at any depth
    // `name` can be a path such as "Group/Name", with ":" for a "/" in a name. A name alone also finds a file
    // in a group, if there is none at the top. Ignores case. Returns 0 if there is none.
    quint32 findFile(const QString &name) const;
    pmrToken childNamed(const QString &name, bool isGroup, quint32 group) const; // null when there is none
    bool isOurFile(const QString &path) const; // checks the extension

    // Names are changed so that the disk accepts them and they are unique. An empty name becomes the default
    // one.
    Result addGroup(const QString &name, quint32 group, pmrToken *added);
    Result addFile(const QString &name, QByteArrayView content, quint32 group, pmrToken *added);
    // Copies a file from anywhere. Doesn't replace existing files.
    Result addCopy(const QString &file, quint32 group, pmrToken *added);

    // Never replaces anything, but returns Result::FileExistsAlready.
    Result rename(const pmrToken &item, const QString &name);
    bool canMove(const pmrToken &item, quint32 group) const; // not into itself, and not to where it is
    Result move(const pmrToken &item, quint32 group);
    // Moves the item to the Trash. Groups are moved with all their contents.
    Result remove(const pmrToken &item, TrashedItem *trashed = nullptr);
    // After an item was restored from the Trash: first, call expect() for each, then takeIn(). They and all
    // items in them get their former IDs. takeIn() returns null if the item isn't back.
    void expect(const QString &path, quint32 formerID);
    pmrToken takeIn(const QString &path);
    Result setLabel(const pmrToken &file, int label);

    virtual ItemList itemsIn(const ItemRef & /*file*/) { return {}; } // the items shown inside the file
    // What the library shows next to the item's name.
    virtual std::optional<int> badge(const pmrToken & /*item*/) { return {}; } // the number of items inside
    virtual QString mark(const pmrToken & /*item*/) { return {}; } // follows the name
    virtual bool isIncomplete(const pmrToken & /*item*/) { return false; } // some of its items can't be read
    virtual quint64 missingItems(const pmrToken & /*item*/) { return 0; } // those in no catalog right now

protected:
    static constexpr const char *labelTag = "labelIndex";
    static constexpr quint64 largestFile = quint64(1) << 30; // enough for four million references

    // Null if there is none. `create` is true only if something is about to be saved there.
    virtual QString baseFolder(bool create) = 0;
    // Keeps other computers from changing the tree until it's destroyed. Take one before you read a file that
    // you are going to change. Inside another one, it costs nothing.
    class OwnTurn {
    public:
        explicit OwnTurn(FileTree &tree)
            : m_tree(tree)
        {
        }
        ~OwnTurn() { m_tree.m_turns -= m_isTaken; }
        OwnTurn(const OwnTurn &) = delete;
        // Just waits for a moment.
        Result take(std::chrono::milliseconds patience = std::chrono::seconds(2));
        // Waits behind a panel, also if the server hangs. Meanwhile, items can get new IDs.
        Result await();

    private:
        Result start(const std::function<Result(const QByteArray &lock)> &take);

        FileTree &m_tree;
        SharedTurn m_turn;
        bool m_isTaken = false;
    };
    virtual bool isReadable(const QByteArray &text) const; // whether this can be the content of a file
    virtual void willLoad() { } // all entries are about to be removed
    virtual void hasLoaded() { }
    virtual void wasForgotten(const Entry &) { }
    virtual void fileHasChanged(const Entry &) { } // also called for our own changes: compare Entry::file
    // Whether the file at this path seems to be a known one that somebody has renamed and changed.
    virtual bool isVersionOf(quint32 /*file*/, const QString & /*path*/) const { return false; }

    pmrToken tokenOf(const Entry &entry) const;
    pmrToken tokenOfFile(quint32 id) const { return {m_kind.fileClass, id, 0}; }
    // For storing where an item is: its path in the base folder.
    QString pathInside(const pmrToken &item) const;
    quint32 findPath(const QString &inside) const; // 0 if there is no such file
    // Whether the file's name now leads to nothing or to another file, such as a new version. Then call
    // refresh(), because the known one may have been renamed.
    bool hasLostItsName(const pmrToken &file) const;
    // Checks whether another computer has changed the file since it was read. If so, calls fileHasChanged()
    // before it returns.
    Result lookAgain(const pmrToken &file);
    Result replaceFile(const pmrToken &file, QByteArrayView content);
    // The same in two steps. Any thread can write the file; the main thread then notes its new state.
    static Result writeFile(const QString &path, QByteArrayView content, platform::FileId *written);
    void noteWritten(const pmrToken &file, const platform::FileId &written);
    // By tag; an empty value removes the element.
    using Values = std::vector<std::pair<const char *, QByteArray>>;
    Result setValues(const pmrToken &file, const Values &values);

private:
    QString nameOf(const Entry &entry) const;
    QString pathOf(const Entry &entry) const;
    QString pathOfGroup(quint32 group) const;
    QString folderForAdding(quint32 group);
    QString diskName(const QString &name, bool isGroup) const;
    std::optional<int> readLabel(const QString &path) const;
    QHash<QString, Entry> entriesIn(quint32 group) const; // by file name
    void refreshOnceItAnswers();
    std::vector<Entry> readFolder(quint32 group, bool announces);
    QHash<QString, Entry> followMoves(
        quint32 group, const std::vector<platform::FolderItem> &items, QHash<QString, Entry> &known);
    std::optional<Entry> findMoved(const QString &newName, const platform::FileId &file) const;
    std::optional<Entry> findEarlierVersion(const QHash<QString, Entry> &missing, const QString &path) const;
    Entry follow(Entry entry, const Entry &place);
    void takeFile(Entry &entry, const platform::FileId &file, bool announces);
    void store(const Entry &entry);
    void forget(const Entry &entry);
    Result finishAdding(Result result, const QString &path, Entry entry, pmrToken *added);

    const FileTreeKind m_kind;
    int m_turns = 0; // those that are taken
    QString m_baseFolder;
    bool m_isWaiting = false; // for its server to respond
    bool m_hasUnread = false; // folders that couldn't be read because the server was hanging
    quint32 m_lastID = 0;
    QHash<quint32, QHash<QString, quint32>> m_removed; // for each removed group, the IDs in it by path
    QHash<QString, quint32> m_isBack; // the same for items that are back from the Trash, and their own IDs
    mutable std::mutex m_mutex; // protects m_entries
    QHash<quint32, Entry> m_entries;
};
