#pragma once

#include "catalog/versions/moveditems.h"
#include "cataloging/request/settings.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/previousitems.h"

// Carries over what people wrote about the items of a catalog that is being updated: labels, comments, tags
// and names. While the disk is read, keep() gives them to the item that seems to be the same. But files and
// folders can exchange their names, and programs can edit a file and also rename or move it. Only when the
// new version is complete, its metadata tells which one each of them was. So in the end, settle() corrects
// what went to the wrong item.
class Annotations {
public:
    Annotations(const PreviousItems &items, const catSettingsBlock &settings);

    bool isAnnotated(quint32 item) const;
    bool areIn(quint32 folder) const; // anywhere in it

    void keep(const ItemRecord &before, FoundEntry &entry) const;
    // If a file was edited and renamed, there may be nothing left by which it can be recognized. But programs
    // also store people's comments and tags with the file. So new and doubtful files keep these.
    void keepOwnTexts(FoundEntry &entry, const FoundFolder &folder) const;

    struct Successor {
        quint32 now;
        quint32 before;
        ItemValues ownTexts;
    };
    struct Recognized {
        std::vector<bool> items; // by their old IDs
        std::vector<Successor> doubtful; // seem to be the same, but may be other items
        QSet<quint32> textsFromFiles; // new IDs of items that have texts, but not from an old item
        std::vector<quint32> foldersWithOtherFiles; // old IDs, see FoundFolder::hasOtherFiles
    };
    // Tells whether a doubtful item really may be another one, so that MovedItems has to compare it.
    using MayBeOther = std::function<bool(const ItemRecord &before, const ItemRecord &now)>;
    MayBeOther findDoubts(const Recognized &found) const;
    // Whether settle() has to compare both versions, which takes long.
    bool needComparison(const Recognized &found, const ItemData &now) const;
    int settle(const Recognized &found, const std::function<MovedItems()> &movedItems, ItemData &now) const;

private:
    using Sources = std::map<quint32, quint32>; // old items by new ones

    std::vector<Successor> doubtfulItems(const Recognized &found, const ItemData &now) const;
    std::vector<quint32> missingItems(const Recognized &found) const;
    Sources findSources(const std::vector<Successor> &doubtful, const std::vector<quint32> &missing,
        const QSet<quint32> &textsFromFiles, const ItemData &now, MovedItems moved) const;
    int annotateAgain(quint32 item, quint32 source, const Successor *given, ItemData &now) const;

    const PreviousItems &m_items;
    const catSettingsBlock &m_settings;
};
