/*
 * Imports a tabbed text export in which marker lines introduce the field names, the field
 * identifiers and the data. readCumulus() goes forward through these sections once, so they must
 * come in this order. The identifiers give the column numbers, and their count tells how many
 * fields a complete record has. Each record is first joined from its lines, then assigned to a
 * volume and a folder, and then turned into an item with its picture data and IPTC texts.
 */
#include "importers/exports/exports.h"

#include "catalog/records/iptcrecord.h"
#include "importers/exports/exports.texts.h"
#include "importers/exports/tabbedtext.h"
#include "importers/values/listedmedia.h"

namespace {
// Finds the columns by the identifiers above them.
struct CumulusColumns {
    // Must stay the first member: the column numbers below are looked up through it while the
    // struct is initialized. They are plain numbers, so they stay valid when the file moves on to
    // the data.
    const TabbedText &identifiers;

    const qsizetype thumbnail = usual(u"0a");
    const qsizetype fileName = usual(u"69");
    const qsizetype recordName = usual(u"00");
    const qsizetype size = usual(u"14");
    const qsizetype created = usual(u"05");
    const qsizetype modified = usual(u"06");
    const qsizetype comment = usual(u"0b");
    const qsizetype disk = usual(u"6a");
    const qsizetype catalog = of(u"{c02adb32-5c2c-4014-b86a-a53cf83f7e6c}");
    const qsizetype path = usual(u"5e");

    const qsizetype width = of(u"{05f6f3f0-833a-45a0-ade4-8e48542f37ef}"); // width and height in pixels
    const qsizetype height = of(u"{a89e881e-df7a-4c7c-9bf7-840bf3df707e}");
    const qsizetype resolutionX = usual(u"0f"), inchesX = usual(u"11");
    const qsizetype resolutionY = usual(u"10"), inchesY = usual(u"12");

    const qsizetype copyright = usual(u"2c");
    const qsizetype caption = usual(u"34");
    const qsizetype headline = usual(u"3d");
    const qsizetype country = usual(u"40");
    const qsizetype province = usual(u"3f");
    const qsizetype city = usual(u"3e");
    const qsizetype keywords = of(u"{9a82b761-d5a0-11d4-b4e4-0050baeba6c7}");

private:
    qsizetype of(QStringView identifier) const { return identifiers.column({identifier}); }
    // Fills in the two digits in which the common identifiers differ: "0a" becomes
    // "{af4b2e0a-5f6a-11d2-8f20-0000c0e166dc}".
    qsizetype usual(QStringView digits) const
    {
        return of("{af4b2e" + digits.toString() + "-5f6a-11d2-8f20-0000c0e166dc}");
    }
};

// The thumbnail is in hexadecimal digits, after the name of its type in the same format.
QByteArray thumbnailIn(QString text)
{
    // Has to come before the search, because a line break could split the type name.
    text.remove('\n');
    constexpr QStringView typeName = u"5444617442797465";
    constexpr qsizetype end = 2;
    const qsizetype found = text.indexOf(typeName);
    const qsizetype start = found + typeName.size();
    if (found < 0 || text.size() < start + end)
        return {};
    const QByteArray digits = QStringView(text).sliced(start).chopped(end).toLatin1();
    // fromHex() pairs the digits starting from the end.
    return QByteArray::fromHex(digits.first(digits.size() / 2 * 2));
}

quint32 pixels(const QString &pixels, const QString &resolution, const QString &inches)
{
    const quint32 number = listedNumber(pixels);
    return number
        ? number
        : quint32(std::clamp(confGetSafeDoubleValue(resolution) * confGetSafeDoubleValue(inches), 0.0, 1e9));
}

iptcFullData iptcOf(const TabbedText &record, const CumulusColumns &columns)
{
    constexpr QStringView category = u"$Categories:";
    iptcFullData iptc;
    iptc.texts[IptcText::Caption] = record[columns.caption];
    iptc.texts[IptcText::Headline] = record[columns.headline];
    iptc.texts[IptcText::City] = record[columns.city];
    iptc.texts[IptcText::State] = record[columns.province];
    iptc.texts[IptcText::Country] = record[columns.country];
    iptc.texts[IptcText::Keywords] = record[columns.keywords];
    iptc.texts[IptcText::CopyrightNotice] = record[columns.copyright];
    QStringList categories;
    // Categories have no column of their own here. Any field can hold one, recognized by the
    // marker at its start, which is cut off.
    for (const QString &field : record.fields()) {
        if (field.startsWith(category))
            categories.append(field.sliced(category.size()));
    }
    iptc.texts[IptcText::Category] = categories.join('\r');
    return iptc;
}

ListedItem itemOf(const TabbedText &record, const CumulusColumns &columns)
{
    const QString fileName = record[columns.fileName], recordName = record[columns.recordName];
    ListedItem item;
    item.name = recordName.isEmpty() ? fileName : QString(recordName).replace('\n', ' ');
    // The name on disk is stored separately only if the record name has replaced it.
    if (item.name != fileName)
        item.found.add(ItemField::NameOnDisk, fileName.toUtf8());
    item.size = record[columns.size].toULongLong();
    item.created = convConvertCumulusDateTime(record[columns.created]);
    item.modified = convConvertCumulusDateTime(record[columns.modified]);
    item.found.thumbnail = thumbnailIn(record[columns.thumbnail]);
    const ListedPicture picture{
        .width = pixels(record[columns.width], record[columns.resolutionX], record[columns.inchesX]),
        .height = pixels(record[columns.height], record[columns.resolutionY], record[columns.inchesY]),
        .type = getMediaInfoTypeFromFileName(fileName),
    };
    if (picture.type)
        addListed(picture, item.found);
    item.found.add(iptcOf(record, columns));
    return item;
}

// Returns the name of the disk, or else of the catalog, or else the comment.
QString diskOf(const TabbedText &record, const CumulusColumns &columns, bool *isComment)
{
    for (const qsizetype column : {columns.disk, columns.catalog, columns.comment}) {
        *isComment = column == columns.comment;
        if (!record[column].isEmpty())
            return record[column].replace('\n', ' ');
    }
    return Text::UntitledCumulusCatalog();
}

// Finds a line that consists only of this marker.
bool findSection(TabbedText &file, QStringView mark)
{
    while (file.next()) {
        if (file.line() == mark)
            return true;
    }
    return false;
}
}

ImportOutcome readCumulus(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    using Outcome = ImportOutcome;
    TabbedText file(request.path, progress);
    if (!file.next() || !file.line().contains(u"Cumulus", Qt::CaseInsensitive))
        return {Outcome::OtherFormat, Text::CumulusNotNamed()};
    if (!findSection(file, u"%Fieldnames") || !file.next())
        return {Outcome::Trouble, Text::CumulusWithoutNames()};
    if (!findSection(file, u"%FieldUIDs") || !file.next())
        return {Outcome::Trouble, Text::CumulusWithoutIdentifiers()};
    const CumulusColumns columns{file};
    // Taken now, while the file is still at the identifiers.
    const qsizetype fields = file.size();
    if (!findSection(file, u"%Data"))
        return {Outcome::Trouble, Text::CumulusWithoutData()};

    quint64 count = 0;
    bool isCut = false;
    while (file.next()) {
        if (file.size() < 2)
            continue;
        // A value with line breaks spreads its record over several lines. They are joined until
        // the record has all its fields, which must happen before any column is read.
        while (file.size() < fields && file.joinNext()) { }
        // Set again for each record, so after the loop it tells whether the last one was
        // incomplete. A record left short by cancelling doesn't count.
        isCut = file.size() < fields && !progress.isCancelled();
        bool isNamedByComment = false;
        const QString disk = diskOf(file, columns, &isNamedByComment);
        ListedCatalog &catalog = volumes.volume(disk);
        catalog.setText(CatalogField::Comment, Text::FromCumulus());
        // Comes before the test for a file name, so a record without one still creates its volume
        // and folder.
        const quint32 folder = catalog.folderOfPath(file[columns.path], ':');
        if (file[columns.fileName].isEmpty())
            continue;
        ListedItem item = itemOf(file, columns);
        // A comment that already serves as the name of the disk isn't repeated at the item.
        if (!isNamedByComment)
            item.comment = file[columns.comment];
        catalog.addFile(item, folder);
        if (!goesOn(progress, ++count, item.name))
            break;
    }
    return isCut ? Outcome{Outcome::Trouble} : file.outcome();
}
