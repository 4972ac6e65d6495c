/*
 * Collects what the readers find about a file. For most data the first finding wins, so the order
 * in which readers run matters; labels have their own rule. Media information and details stay
 * decoded in members until allValues() packs them with the other fields. flagsOfValues derives an
 * item's flags from such a set, and the last functions tell an update what a result contains.
 */
#include "metadata/readers/readerresult.h"

#include "catalog/records/catalogprefs.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "metadata/client/metadataprefs.h"

// Returns 0 if no label has this name or if labels aren't to be read. If two labels share a name,
// the lower number wins.
static int labelNamed(const QString &name)
{
    constexpr int lastLabel = 15;
    if (name.isEmpty() || !Prefs::readColorLabels.get())
        return 0;
    for (int label = 1; label <= lastLabel; ++label) {
        if (prefGetLabelName(label).compare(name, Qt::CaseInsensitive) == 0)
            return label;
    }
    return 0;
}

void ReaderResult::add(quint32 field, const QByteArray &value)
{
    // An empty value is skipped, so that a later reader can still supply the field.
    if (!value.isEmpty() && !values.contains(field))
        values.insert(field, value);
}

void ReaderResult::addText(const QString &excerpt)
{
    add(ItemField::TextExcerpt, PMRStringGetUTF8Bytes(excerpt));
}

void ReaderResult::add(const exifDataRecord &exif)
{
    const QByteArray packed = exif.encode();
    // Returns before the details are set, so that they come from the same record as the stored
    // EXIF data.
    if (packed.isEmpty() || values.contains(ItemField::Exif))
        return;
    values.insert(ItemField::Exif, packed);
    if (exif.exifLongCaptureDateTime)
        details.setNumber(ItemDetail::CaptureDate, exif.exifLongCaptureDateTime);
    if (exif.exifExposureBias != 0)
        details.setDecimal(ItemDetail::ExposureBias, exif.exifExposureBias);
    if (!exif.exifLensNameTemp.isEmpty())
        details.setText(ItemDetail::LensName, exif.exifLensNameTemp);
}

void ReaderResult::add(const iptcFullData &iptc)
{
    add(ItemField::Iptc, iptc.encode());
    addCatalogSets(iptc.catalogSets);
    addLabel(iptc.label);
}

void ReaderResult::addCatalogSets(const QString &sets)
{
    if (catalogSets.isEmpty() && !sets.isEmpty() && !Prefs::ignoreCatalogSets.get())
        catalogSets = sets;
}

void ReaderResult::addLabel(const QString &name)
{
    const int found = labelNamed(name);
    // A name that matches a label replaces an earlier one; other names only fill a gap. If label 3
    // is "Blue", then "Sky" sets just the name, a following "blue" sets the name and label 3, and
    // another "Sky" changes nothing.
    if (found || labelName.isEmpty())
        labelName = name;
    if (found)
        label = found;
}

void ReaderResult::setLabelOf(ItemRecord &record) const
{
    // The old bits are cleared first, or label 1 on top of label 2 would give 3. Without a label,
    // the record keeps its own.
    if (label)
        record.flags = (record.flags & ~ItemFlag::Label) | quint32(label) << ItemFlag::LabelShift;
}

bool ReaderResult::hasThumbnail() const
{
    return !thumbnail.isEmpty() || std::any_of(keptBlocks.begin(), keptBlocks.end(), [](const auto &block) {
        return block.type == BlockType::Thumbnail;
    });
}

ItemValues ReaderResult::allValues() const
{
    ItemValues all = values;
    if (mediaInfo)
        all.insert(ItemField::MediaInfo, mediaInfo->encode());
    if (const QByteArray packed = details.encode(); !packed.isEmpty())
        all.insert(ItemField::Details, packed);
    return all;
}

quint32 flagsOfValues(const ItemValues &values)
{
    static constexpr struct {
        quint32 field;
        quint32 flag;
    } table[] = {
        {ItemField::MediaInfo, ItemFlag::HasMetadata},
        {ItemField::Exif, ItemFlag::HasMetadata},
        {ItemField::Iptc, ItemFlag::HasMetadata},
        {ItemField::Id3, ItemFlag::HasMetadata},
        {ItemField::TextExcerpt, ItemFlag::HasTextExcerpt},
        {ItemField::Details, ItemFlag::HasDetails},
        {ItemField::Comment, ItemFlag::HasComment},
    };
    quint32 flags = 0;
    for (const auto &row : table) {
        // Only the presence of a field counts, so an empty value would set the flag too.
        if (values.contains(row.field))
            flags |= row.flag;
    }
    return flags;
}

bool hasMediaInfo(const ReaderResult &result)
{
    // A type alone isn't enough: the information must differ from an otherwise empty one of the
    // same type.
    return result.mediaInfo && *result.mediaInfo != tmMediaInfo{result.mediaInfo->tmmiType};
}

bool hasMediaInfoOrThumbnail(const ReaderResult &result)
{
    return hasMediaInfo(result) || result.hasThumbnail();
}

bool hasExcerpt(const ReaderResult &result)
{
    return result.values.contains(ItemField::TextExcerpt);
}
