/*
 * Provides an in-memory tree of items for tests of the item model, with a map from ID to entry as
 * the one place where its content lives. Items hold only an ID and look up their name and parent
 * in that map at each call. A change to the map therefore reaches existing items at once, while
 * the model learns of it only when a test tells it. Fill the tree first, then call show().
 */
#pragma once

#include "catalog/items/vextalitem.h"
#include "controls/models/itemmodel.h"

#include <QAbstractItemModelTester>
#include <map>

// A tree of items that doesn't need a catalog, so tests can change it freely and count which folders are
// read. Qt checks its model at every step.
class MadeUpTree {
public:
    static constexpr quint32 top = 0;

    struct Entry {
        QString name;
        quint32 parent = top;
        bool isFolder = false;
    };

    MadeUpTree() { model.setOrder({{"name"}}); }

    // Adds a folder if the name ends with a slash. The model isn't told.
    quint32 add(const QString &name, quint32 parent = top)
    {
        // The ID is incremented before use, so the first entry gets 1 and 0 stays with the top.
        // "trips/" is stored as the folder "trips".
        entries[++m_lastID] = {name.section('/', 0, 0), parent, name.endsWith('/')};
        return m_lastID;
    }
    void addNumbered(int count, quint32 parent = top)
    {
        for (int i = 0; i < count; ++i)
            add(QString::asprintf("f%04d", i), parent);
    }
    quint32 id(const QString &name) const
    {
        // The name has to be in the tree, because the result is used without a check for the end.
        // Of equal names, the one with the lowest ID is found.
        return std::ranges::find(entries, name, [](const auto &entry) { return entry.second.name; })->first;
    }
    static pmrToken token(quint32 id) { return {ItemClass::code("cTST"), id, 0}; }
    ItemRef item(quint32 id) { return std::make_shared<Item>(*this, id); }
    QModelIndex indexOf(const QString &name) const { return model.indexOf(token(id(name))); }

    void show() { model.setRoot(item(top)); }
    void check() // from now on; this reads every folder
    {
        m_tester.emplace(&model, QAbstractItemModelTester::FailureReportingMode::Fatal);
    }
    void hideNamesWith(const QString &text)
    {
        // This goes by the name alone, so a folder that matches goes too. An empty text hides
        // nothing.
        model.setFilter([text](ItemList items) {
            items.removeIf(
                [&](const ItemRef &item) { return !text.isEmpty() && item->name().contains(text); });
            return items;
        });
    }

    // The top is its own parent, so loadSubNodes() has to leave it out or it would contain itself
    // without end.
    std::map<quint32, Entry> entries = {{top, {"top", top, true}}};
    int foldersRead = 0;

private:
    class Item : public VextalItem {
    public:
        // The ID must already be in the map: entries[id] would otherwise add a blank entry.
        Item(MadeUpTree &tree, quint32 id)
            : VextalItem(MadeUpTree::token(id), {}, tree.entries[id].isFolder)
            , m_tree(tree)
        {
            setCanExpand(itemIsFolder());
        }
        pmrToken realToken() const override { return token(); }
        QString name() const override { return m_tree.entries.at(itemID()).name; }
        QString stringForType(StringType::Code) const override { return name(); }
        pmrToken parentToken() const override
        {
            return MadeUpTree::token(m_tree.entries.at(itemID()).parent);
        }
        ItemRef copyWithParent(const ItemRef &) const override { return m_tree.item(itemID()); }

    protected:
        std::optional<ItemList> loadSubNodes() override
        {
            // Counts each read, so reading the same folder twice gives 2.
            ++m_tree.foldersRead;
            ItemList children;
            for (const auto &[id, entry] : m_tree.entries) {
                if (id != top && entry.parent == itemID())
                    children.append(m_tree.item(id));
            }
            return children;
        }

    private:
        MadeUpTree &m_tree;
    };

    struct Model : VXItemModel {
        bool isEditable(const VextalItem &item, int) const override { return item.name() != "locked"; }
    };

public:
    // Declared after the entries and before the tester, so the tester is destroyed first, then the
    // model, and the entries that its items refer to last.
    Model model;

private:
    quint32 m_lastID = top;
    std::optional<QAbstractItemModelTester> m_tester;
};
