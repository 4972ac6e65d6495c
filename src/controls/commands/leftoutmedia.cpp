#include "controls/commands/leftoutmedia.h"

#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/commands/commands.texts.h"

LeftOutMedia::LeftOutMedia(bool (*takes)(const VextalItem &), const ItemList &selected)
{
    const ManyItemReads reads;
    for (const ItemRef &item : selected) {
        if (!takes(*item) && !item->isFolder() && (item->isPhoto() || item->isMovie()))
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
