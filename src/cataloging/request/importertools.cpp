/*
 * Sets up an empty catalog for importers, adds texts and icons, and turns texts into numbers.
 * Texts go either to the end of a store, under an item and a field, or into a set of fields, where
 * a field's earlier value is replaced. The conversions share two helpers: wholeNumber() never
 * returns less than 0, and quotient() never divides by 0.
 */
#include "cataloging/request/importertools.h"

#include "catalog/storage/cataloglist.h"
#include "core/formats/imagedata.h"
#include "core/stores/stringfields.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"

int importerToolsPrepareMemBlock(NewCatalog &catalog, bool currentFormat)
{
    constexpr quint64 firstItems = 2048, firstFields = 8192;
    // Clears whatever the caller's object held, so no old items or flags remain.
    catalog = NewCatalog();
    dbmemCatBlock &block = catalog.block;
    block.mCreationVersionInfo = block.mModificationVersionInfo = thisVersionInfo;
    block.mCatalogCreated = KVGetDateTime();
    // The UTF-8 flag goes with major version 2, and version 1 goes without it, so one argument
    // decides both.
    block.mMoreFlags = currentFormat ? quint32(CatalogFlag::Utf8) : 0;
    block.mMajorFileVersion = currentFormat ? 2 : 1;
    const int error = memNewDynArrayOf<ItemRecord>(catalog.data.items, firstItems);
    // If there is no room for the items, the fields aren't created and the first error is
    // returned.
    return error ? error : memNewFlexDynArray(catalog.data.fields, firstFields);
}

int importerToolsAddCFString(const QString &text, quint32 item, quint32 field, flexDynArray &store)
{
    // An empty text adds nothing and counts as success.
    return text.isEmpty() ? 0 : FlexDynItemUTF8FromCFString(store, item, field, text);
}

int importerToolsAddPString(const quint8 *lengthPrefixed, quint32 item, quint32 field, flexDynArray &store)
{
    return importerToolsAddCFString(PMRStringFromPString(lengthPrefixed), item, field, store);
}

void importerToolsAddCFString(const QString &text, quint32 field, CatalogFields &fields)
{
    if (!text.isEmpty())
        fields.insert(field, PMRStringGetUTF8Bytes(text));
}

void importerToolsAddNSImageAsIcon(CatalogFields &fields, const QImage &image)
{
    constexpr int iconWidth = 256;
    const QByteArray icon = icnsDataWithWidth(image, iconWidth);
    // An image that gives no icon data leaves the fields unchanged.
    if (!icon.isEmpty())
        fields.insert(CatalogField::Icon, icon);
}

static quint32 wholeNumber(const QString &text)
{
    // The limit comes before the cast, since -5 would turn into 4,294,967,291.
    return quint32(qMax(0, PMRStringGetIntValue(text)));
}

quint32 importerToolsConvertDuration(const QString &text)
{
    constexpr qsizetype hoursMinutesSeconds = 3;
    const QStringList parts = text.split(':');
    if (parts.size() > hoursMinutesSeconds)
        return 0;
    quint64 seconds = 0;
    // "1:02:03" gives 1, then 1 * 60 + 2 = 62, then 62 * 60 + 3 = 3723.
    for (const QString &part : parts)
        seconds = seconds * 60 + wholeNumber(part);
    // The sum has 64 bits because large hours don't fit into 32: "2000000:00:00" gives
    // 7,200,000,000 and is limited to 4,294,967,295.
    return quint32(qMin<quint64>(seconds, std::numeric_limits<quint32>::max()));
}

void importerToolsConvertTracks(const QString &text, quint32 *track, quint32 *count)
{
    QStringList parts = text.split('/');
    if (parts.size() == 1)
        parts = text.split(' ');
    const bool isOneNumber = parts.size() == 1;
    // With a slash there must be two parts, and without one three, as the word in the middle
    // counts. "5 12" has two parts and no slash, so it is refused.
    const bool isCounted = text.contains('/') ? parts.size() == 2 : parts.size() == 3; // "5 of 12"
    // Both ends are checked before anything is written, so the caller never gets a new track with
    // an old count.
    if (!(isOneNumber || isCounted) || !leadingNumber(parts.first()) || !leadingNumber(parts.last()))
        return;
    *track = wholeNumber(parts.first());
    *count = isOneNumber ? 0 : wholeNumber(parts.last());
}

quint16 importerToolsConvertStringToYearOnly(const QString &text)
{
    constexpr qsizetype year = 4, shortestDate = 8, longestDate = 10;
    const qsizetype length = text.size();
    if (length == year)
        return quint16(wholeNumber(text));
    if (length >= shortestDate && length <= longestDate) {
        // "2021-12-31" has a hyphen after four digits, so the year is in front. "1/2/2021" has
        // none there, so the last four characters are used.
        const bool beginsWithYear = text[year] == '-' && isStringNumeric(text.first(year));
        return quint16(wholeNumber(beginsWithYear ? text.first(year) : text.last(year)));
    }
    return length > longestDate && text[year + 1] == '-' ? quint16(wholeNumber(text.first(year))) : 0;
}

static double quotient(const QString &text)
{
    const qsizetype slash = text.indexOf('/');
    // Without a slash the divisor is 0, and the next line returns 0 before it would cut the text
    // at -1.
    const double divisor = slash < 0 ? 0 : PMRStringGetDoubleValue(text.sliced(slash + 1));
    return divisor == 0 ? 0 : PMRStringGetDoubleValue(text.first(slash)) / divisor;
}

double importerToolsReadDoubleFromRational(const QString &text)
{
    return quotient(text);
}

double importerToolsConvertRationalToDouble(const QString &text)
{
    if (isStringNumeric(text) || text.contains('.'))
        return PMRStringGetDoubleValue(text);
    const QStringList parts = text.split(' ');
    const bool hasFraction = parts.size() == 2 && parts[1].startsWith('(') && parts[1].endsWith(')');
    // For "0 (1/250)", quotient() gets "1/250)", so reading the divisor has to stop at the closing
    // parenthesis.
    return hasFraction ? quotient(parts[1].sliced(1)) : 0;
}

PackedRational importerToolsConvertRational(const QString &text)
{
    return convDoubletoRational(importerToolsConvertRationalToDouble(text));
}
