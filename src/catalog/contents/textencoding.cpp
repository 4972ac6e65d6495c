/*
 * Converts a catalog's texts between MacRoman and UTF-8, and those of its items to UTF-8 only. The
 * flag in the block keeps convertTextsToUtf8() from converting twice, which would garble the
 * texts.
 */
#include "catalog/contents/textencoding.h"

#include "core/text/macroman.h"

#include <algorithm>

void convertTexts(CatalogFields &fields, bool toUtf8)
{
    for (quint32 field : {CatalogField::Name, CatalogField::Comment, CatalogField::VolumeName}) {
        // Missing fields aren't created. A text that MacRoman can't express keeps its UTF-8 bytes.
        const auto text = fields.find(field);
        if (text != fields.end())
            *text =
                toUtf8 ? fromMacRoman(*text).toUtf8() : toMacRoman(QString::fromUtf8(*text)).value_or(*text);
    }
}

void convertTextsToUtf8(dbmemCatBlock &block, CatalogFields &fields, ItemData &items)
{
    if (block.mMoreFlags & CatalogFlag::Utf8)
        return;
    block.mMoreFlags |= CatalogFlag::Utf8;
    convertTexts(fields, true);
    const flexDynArray before = items.fields; // a copy that doesn't change with the items
    for (const flexRecord &field : before) {
        // ASCII is the same in both encodings. An "é" isn't: the byte 8E becomes C3 A9, so the
        // field grows.
        const bool isAscii = std::ranges::all_of(field.data, [](char c) { return quint8(c) < 0x80; });
        if (isAscii || field.field > ItemField::SecondVersion)
            continue;
        const QByteArray text = fromMacRoman(field.data).toUtf8();
        memChangeFlexData(items.fields, field.id, field.field, quint64(text.size()), text.constData());
    }
}

CatalogContents withTextsInUtf8(CatalogContents catalog)
{
    convertTextsToUtf8(catalog.block, catalog.fields, catalog.data);
    return catalog;
}
