/*
 * Packs references to items into zlib data and finds the items again from it. Both ways go through
 * a temporary AlbumContent: saving inserts the tokens and writes only the references, while
 * opening decodes them, looks up the items, logs the missing ones and returns the rest.
 */
#include "organize/albums/bookmarks.h"

#include "catalog/items/realitem.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/filenotes.h"
#include "core/formats/zlibdata.h"
#include "organize/albums/albumcontent.h"
#include "organize/albums/albums.texts.h"

bool TavBookmarkManager::canRemember(const VextalItem &item)
{
    return RealItem(item).hasCatalog();
}

QByteArray TavBookmarkManager::compressedBookmarkData(const ItemList &items)
{
    std::vector<pmrToken> tokens;
    for (const ItemRef &item : items) {
        // Items without a catalog are left out without a message.
        if (canRemember(*item))
            tokens.push_back(item->realToken());
    }
    AlbumContent content;
    content.insert(tokens, {});
    QByteArray text;
    for (const AlbumContent::Item &item : content.items())
        item.reference.appendTo(text);
    return zlibPacked(text);
}

ItemList TavBookmarkManager::vextalItemsFromCompressedBookmarkData(const QByteArray &data)
{
    // This is 67,108,864 bytes, a limit for the unpacked text, since a little zlib data can unpack
    // to very much.
    constexpr qsizetype longest = 64 << 20;
    AlbumContent content = AlbumContent::decode(zlibUnpacked(data, longest));
    content.findItems();
    QList<FileNote> missing;
    for (const AlbumContent::Item &item : content.items()) {
        if (item.isThere())
            continue;
        TavLog(formatText("Bookmark error: '%@' in the catalog '%@' is not available.",
            {item.reference.name, item.reference.catName}));
        missing << FileNote{QString::fromUtf8(item.reference.name)};
    }
    const ItemList items = content.itemsThere(nullptr);
    if (!items.isEmpty()) // otherwise, the caller says so
        tellAboutFiles(missing, Text::BookmarkedItemMissing, Text::BookmarkedItemsMissing);
    return items;
}
