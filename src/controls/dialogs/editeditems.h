#pragma once

#include "catalog/items/remembereditems.h"

#include <QVariant>

// A way of writing what people typed. It knows nothing but the values it gets, for after a crash these come
// from a file. Each lives as long as the program, and its name stays as it is.
class EditKind {
public:
    using Write = void (*)(const ItemList &items, const QVariantList &typed);
    EditKind(const QString &name, Write write);

    const QString name;
    const Write write;
};

// The items about which people are typing. An update of their catalog may end meanwhile and give them other
// IDs, and while it runs, the catalog takes no changes. What was typed reaches the right items all the same.
// While it waits, it is also kept in a file, until the catalog is saved: the next start writes what a crash
// left.
class EditedItems {
public:
    EditedItems() = default;
    explicit EditedItems(const ItemList &items);

    // Before people type: another computer may have changed the catalog, and they should see that. The
    // constructor does this too.
    void readAgain() const;
    const ItemList &asBegun() const { return m_items; }
    bool areBeingUpdated() const;
    ItemList now() const; // in the same order; null for those that are gone
    QString missing() const; // the name of one that is gone; null: they are all there
    // At once, or when the update has ended. People are told if it has to wait, and of items that are gone.
    void write(const EditKind &kind, const QVariantList &typed) const;
    // For any other way of writing: runs it, and logs the texts that it replaces although they were written
    // on another computer while people typed here.
    void whileWriting(const std::function<void()> &write) const;
    static void writeWhatWaits(); // for quitting, once the updates have been stopped
    static void allIsSaved(); // after that: the file keeps only what is not written yet
    static void writeAfterCrash(); // once the database is loaded

private:
    struct Edit;
    using Edits = QList<std::shared_ptr<Edit>>;
    static Edits &waiting(); // in the order in which it was typed
    static Edits &unsaved(); // the same, and what is written but not saved yet
    static void writeLater();
    static void keepUnsaved();
    static void saveThenForget(const Edits &written);
    void writeTo(ItemList items, const EditKind &kind, const QVariantList &typed) const;

    ItemList m_items;
    RememberedItems m_remembered;
    QStringList m_texts; // of a single item, as people saw them when they began
};
