/*
 * Collects the names of selected items that `takes` refuses, and later shows them with a reason.
 * The shorter tell() overloads fill in default texts and end in the first one.
 */
#include "catalog/changes/leftoutmedia.h"

#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"

LeftOutMedia::LeftOutMedia(
    const std::function<bool(const VextalItem &)> &takes, const ItemList &selected, quint32 expected)
{
    const ManyItemReads reads;
    for (const ItemRef &item : selected) {
        // Folders are never named, nor files whose kinds share no bit with `expected`.
        if (!takes(*item) && !item->isFolder() && fileKinds(item->fileName()) & expected)
            m_names << FileNote{item->name()};
    }
}

void LeftOutMedia::tell(TextID aboutOne, TextID aboutSeveral, TextID why) const
{
    tellAboutFiles(m_names, aboutOne, aboutSeveral, why());
}

void LeftOutMedia::tell(TextID why) const
{
    tell(Text::FileNotChanged, Text::FilesNotChanged, why);
}

void LeftOutMedia::tell() const
{
    tell(Text::WhyFilesNotChanged);
}
