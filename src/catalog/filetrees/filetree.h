#pragma once

#include "catalog/filetrees/filevalues.h"
#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "core/base/results.h"
#include "core/text/textid.h"
#include "platform/files.h"

#include <QHash>
#include <QObject>
#include <mutex>

struct TrashedItem;

// What tells one family from another.
struct FileTreeKind {
    quint32 rootClass, groupClass, fileClass; // ItemClass
    const char *extension; // of the files, without its point
    FileValues values;
    const char *groupIcon, *fileIcon;
    TextID newFile; // how one is called at first
    bool filesExpand; // they hold items
};

// Things that people keep as files in a tree of folders, and that the library shows as items (FileTreeItem):
// albums, smart folders. A sub-folder is a group. This owns the names, groups and labels; what else is in a
// file is the business of the subclass. Other computers may share the folder, so every change of a file
// begins with what the file holds at that moment, and refresh() follows them.
//
// IDs begin at 1, hold until the next load and are never dealt again; group 0 is the base folder. All that
// changes is announced as it is for catalogs (ItemAdded, ItemRenamed, ItemMoved, ItemDeleted). A failure is
// answered and never shown: whoever asked for the change does that. Changes belong to the main thread; names,
// labels and parents may be asked on any.
class FileTree : public QObject {
public:
    struct Entry {
        quint32 id = 0;
        quint32 parent = 0; // its group
        bool isGroup = false;
        QString fileName; // with its extension
        int label = 0;
        platform::FileId file;
    };

    explicit FileTree(const FileTreeKind &kind); // items of its classes are its own from now on
    ~FileTree() override;
    static FileTree *of(quint32 itemClass); // null when nobody keeps such items

    const FileTreeKind &kind() const { return m_kind; }
    void load(); // anew, as whenever a database has been opened
    void refresh();

    // The root, a group or a file. What is not there answers a null text or token, 0 or "nothing".
    std::optional<Entry> find(const pmrToken &item) const;
    QString name(const pmrToken &item) const;
    QString path(const pmrToken &item) const;
    pmrToken parent(const pmrToken &item) const;
    ItemList children(const ItemRef &group) const; // sorted by name
    std::vector<Entry> below(quint32 group) const; // at any depth
    quint32 findFile(const QString &name) const; // whatever its letter case; 0 when there is none
    pmrToken childNamed(const QString &name, bool isGroup, quint32 group) const; // null when there is none
    bool isOurFile(const QString &path) const; // by its extension

    // The name becomes one that the disk takes and nobody has; without one it is that of the kind.
    Result addGroup(const QString &name, quint32 group, pmrToken *added);
    Result addFile(const QString &name, QByteArrayView content, quint32 group, pmrToken *added);
    // Of a file from anywhere; what is here stays.
    Result addCopy(const QString &file, quint32 group, pmrToken *added);

    // Nothing is ever replaced: Result::FileExistsAlready.
    Result rename(const pmrToken &item, const QString &name);
    bool canMove(const pmrToken &item, quint32 group) const; // never into itself, nor to where it is
    Result move(const pmrToken &item, quint32 group);
    // To the Trash, a group with all that it holds.
    Result remove(const pmrToken &item, TrashedItem *trashed = nullptr);
    pmrToken takeIn(const QString &path); // what is back from there; null when it isn't
    Result setLabel(const pmrToken &file, int label);

    virtual ItemList itemsIn(const ItemRef & /*file*/) { return {}; } // what opening it shows
    // What the library shows of an item beside its name.
    virtual std::optional<int> badge(const pmrToken & /*item*/) { return {}; } // how much it holds
    virtual QString mark(const pmrToken & /*item*/) const { return {}; } // behind the name

protected:
    static constexpr const char *labelTag = "labelIndex";
    static constexpr quint64 largestFile = quint64(1) << 28; // holds a million references

    // Null when there is none. It is made only when something is about to be kept there.
    virtual QString baseFolder(bool create) = 0;
    virtual bool isReadable(const QByteArray &text) const; // as the content of a file
    virtual void willLoad() { } // all entries are about to go
    virtual void hasLoaded() { }
    virtual void wasForgotten(const Entry &) { }
    virtual void fileHasChanged(const Entry &) { } // also by ourselves: compare Entry::file

    pmrToken tokenOf(const Entry &entry) const;
    pmrToken tokenOfFile(quint32 id) const { return {m_kind.fileClass, id, 0}; }
    // For what must outlast a run: where the item lies in the base folder.
    QString pathInside(const pmrToken &item) const;
    quint32 findPath(const QString &inside) const; // 0 when there is no such file
    // Another computer may have changed the file since it was read: then fileHasChanged() comes at once.
    Result lookAgain(const pmrToken &file);
    Result replaceFile(const pmrToken &file, QByteArrayView content);
    using Values = std::vector<std::pair<const char *, QByteArray>>; // by tag; an empty one is taken out
    Result setValues(const pmrToken &file, const Values &values);

private:
    QString nameOf(const Entry &entry) const;
    QString pathOf(const Entry &entry) const;
    QString pathOfGroup(quint32 group) const;
    QString diskName(const QString &name, bool isGroup) const;
    int readLabel(const QString &path) const;
    QHash<QString, Entry> entriesIn(quint32 group) const; // by file name
    void refreshOnceItAnswers();
    void readFolder(quint32 group, bool announces);
    void takeFile(Entry &entry, const platform::FileId &file, bool announces);
    void store(const Entry &entry);
    void forget(const Entry &entry);
    Result finishAdding(Result result, const QString &path, Entry entry, pmrToken *added);

    const FileTreeKind m_kind;
    QString m_baseFolder;
    bool m_isWaiting = false; // for its server
    quint32 m_lastID = 0;
    mutable std::mutex m_mutex; // of the entries
    QHash<quint32, Entry> m_entries;
};
