/*
 * Notes the names of selected photos and movies that a command doesn't take, and later shows them
 * with a reason. The shorter forms of tell() fill in default texts and call the longest one.
 */
#include "controls/commands/leftoutmedia.h"

#include "catalog/items/vextalitem.h"
#include "catalog/media/filekinds.h"
#include "catalog/storage/snapshot.h"
#include "controls/commands/commands.texts.h"

LeftOutMedia::LeftOutMedia(bool (*takes)(const VextalItem &), const ItemList &selected)
{
    constexpr quint32 media = FileKind::AnyPhoto | FileKind::Movie;
    const ManyItemReads reads;
    for (const ItemRef &item : selected) {
        // fileKinds() returns bits, so one matching kind is enough. Folders are never noted.
        if (!takes(*item) && !item->isFolder() && fileKinds(item->fileName()) & media)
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
