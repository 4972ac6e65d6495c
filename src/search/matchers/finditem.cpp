/*
 * Gives matchers their view of a catalog and of the current item in it. FindItem keeps one
 * position in the catalog's fields, which are sorted by item id, and fields() moves it forward to
 * the current record. It doesn't go back, so it relies on items coming in ascending order of id.
 * The text, name and detail methods all read through field().
 */
#include "search/matchers/rowmatcher.h"

TextEncoding textEncoding(const CatalogContents &catalog)
{
    return catalog.block.mMoreFlags & CatalogFlag::Utf8 ? TextEncoding::Utf8 : TextEncoding::MacRoman;
}

// Presents the catalog as an item record, so that conditions on size, label, comment flag and
// dates can be tested on it as well.
ItemRecord catalogAsItem(const CatalogContents &catalog)
{
    const dbmemCatBlock &block = catalog.block;
    ItemRecord record;
    record.setSize(block.mSizeOfVolume);
    // The shift is done before the mask, which drops bits that don't belong to the label.
    record.flags = quint32(block.mTheLabel) << ItemFlag::LabelShift & ItemFlag::Label;
    if (!catalog.fields.value(CatalogField::Comment).isEmpty())
        record.flags |= ItemFlag::HasComment;
    record.created = convMacTime2TamblorTime(block.mVolumeCreated);
    record.modified = convMacTime2TamblorTime(block.mVolumeModified);
    return record;
}

FindItem::FindItem(const CatalogContents &catalog)
    : m_catalog(catalog)
    , m_encoding(textEncoding(catalog))
    , m_fields(catalog.data.fields.begin())
{
}

const flexDynArray::const_iterator &FindItem::fields() const
{
    // A few steps are faster than a search.
    constexpr int fewSteps = 16;
    const quint32 id = m_record->id;
    // After 16 single steps the position jumps by a search. For an item without fields it ends at
    // a later item's field or at m_end, so the id still has to be checked.
    for (int steps = 0; m_fields != m_end && m_fields->id < id; ++steps) {
        if (steps < fewSteps)
            ++m_fields;
        else
            m_fields = m_catalog.data.fields.from(id);
    }
    return m_fields;
}

QByteArrayView FindItem::field(quint32 code) const
{
    // Stays empty if the item has no such field; a missing field and an empty one look the same to
    // callers.
    QByteArrayView found;
    anyField([&](const flexRecord &field) {
        if (field.field == code)
            found = field.data;
        return field.field == code;
    });
    return found;
}

QByteArrayView FindItem::nameOnDisk() const
{
    const bool isRenamed = m_record->flags & ItemFlag::RenamedInCatalog;
    const QByteArrayView kept = isRenamed ? field(ItemField::NameOnDisk) : QByteArrayView();
    // Falls back to the shown name if no other name was kept for a renamed item.
    return kept.isEmpty() ? field(ItemField::Name) : kept;
}

TextEncoding FindItem::encodingOf(quint32 code) const
{
    constexpr quint32 lastOldText = 7; // all other texts have always been UTF-8
    return code <= lastOldText ? m_encoding : TextEncoding::Utf8;
}

bool FindItem::matches(quint32 code, const TextPattern &pattern) const
{
    return pattern.matches(field(code), encodingOf(code));
}

ItemDetails FindItem::details() const
{
    const QByteArrayView bytes = field(ItemField::Details);
    // fromRawData doesn't copy, so the array is valid only as long as the field's bytes.
    return ItemDetails::decode(QByteArray::fromRawData(bytes.data(), bytes.size()));
}

tmMediaInfo FindItem::mediaInfo() const
{
    // A missing or unreadable field gives default media info instead of an error.
    return tmMediaInfo::decode(field(ItemField::MediaInfo)).value_or(tmMediaInfo());
}
