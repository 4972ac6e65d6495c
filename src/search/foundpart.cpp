/*
 * Gathers hits and appends their names as UTF-8 to one block, from which each name is cut out
 * again by its start and the start of the next.
 */
#include "search/foundpart.h"

#include "core/macroman.h"

void FoundPart::add(const FindItem &item, float similarity)
{
    add({item.record(), item.catalog().block.mCatID, 0, similarity}, item.field(ItemField::Name),
        item.encodingOf(ItemField::Name));
}

void FoundPart::add(const CatalogContents &catalog)
{
    add({.record = catalogAsItem(catalog), .catalog = catalog.block.mCatID, .kind = FoundHit::Catalog},
        catalog.fields.value(CatalogField::Name), textEncoding(catalog));
}

void FoundPart::add(FoundHit &&hit, QByteArrayView name, TextEncoding encoding)
{
    // Taken before the name is appended. Names of 3 and 4 bytes start at 0 and 3.
    hit.nameStart = quint32(names.size());
    hits.push_back(hit);
    // ASCII bytes are the same in UTF-8, so they need no conversion.
    if (encoding == TextEncoding::MacRoman && !isAscii(name))
        names += fromMacRoman(name).toUtf8();
    else
        names += name;
}

QByteArrayView FoundPart::nameOf(size_t hit) const
{
    const qsizetype start = hits[hit].nameStart;
    const qsizetype end = hit + 1 < hits.size() ? hits[hit + 1].nameStart : names.size();
    return QByteArrayView(names).sliced(start, end - start);
}
