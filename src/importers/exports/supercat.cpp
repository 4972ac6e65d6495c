/*
 * Reads a list with one path per line, optionally followed by size and date, into a single catalog
 * named after the file. Lines that start with < describe the volume; the others become files in
 * the folders of their paths. The format has no clear signature, so the catalog is filled while
 * evidence is collected, and is thrown away again if none turns up.
 */
#include "importers/exports/exports.h"

#include "core/text/strings.h"
#include "importers/exports/exports.texts.h"
#include "importers/exports/tabbedtext.h"
#include "importers/lines/columnvalues.h"

#include <QFileInfo>

namespace {
// Returns the value from "<Serial 12AB>" or "<Serial>12AB".
std::optional<QString> headerValue(QString line, QStringView name)
{
    if (!line.startsWith(name, Qt::CaseInsensitive))
        return {};
    // Making both brackets the same lets one split handle each form. With a closing tag,
    // <Serial>12AB</Serial> also gives 12AB, since only the first part that isn't empty counts.
    return line.sliced(name.size()).replace('<', '>').split('>', Qt::SkipEmptyParts).value(0).trimmed();
}

// A line such as C:\Photos\2005\img.jpg/123456/2005/3/7 has the path, the size and the date.
struct SuperCatLine {
    QString path; // starts below the drive; empty if the line isn't an entry
    QStringList attributes;

    // Size, year, month and day are attributes 0 to 3, so all four must be there. With fewer, both
    // size and date are 0.
    bool hasAttributes() const { return attributes.size() > 3; }
    quint64 size() const { return hasAttributes() ? attributes[0].toULongLong() : 0; }
    TMTime date() const
    {
        // The line has no time. Noon is farthest from both ends of the day, so a shift of a few
        // hours leaves the date as it is.
        constexpr int noon = 12;
        const auto number = [this](qsizetype i) { return PMRStringGetIntValue(attributes[i]); };
        return hasAttributes() ? makeTamblorFullDateTime(number(1), number(2), number(3), noon, 0, 0) : 0;
    }

    explicit SuperCatLine(const QString &line)
    {
        // Becomes 0 if there is no backslash, and the path then stays empty. The slash is searched
        // for only behind this place.
        const qsizetype start = line.indexOf('\\') + 1;
        const qsizetype end = line.indexOf('/', start);
        if (start == 0)
            return;
        path = line.sliced(start, (end < 0 ? line.size() : end) - start);
        if (end >= 0)
            attributes = line.sliced(end + 1).split('/');
    }
};
}

// Returns true if only SuperCat files have such a line.
static bool readHeader(const QString &line, ListedCatalog &catalog)
{
    const auto serial = headerValue(line, u"<Serial"), size = headerValue(line, u"<Totalspace");
    if (serial)
        catalog.setText(CatalogField::OwnSerialNumber, *serial);
    if (size)
        catalog.block().mSizeOfVolume = listedSize(*size);
    return serial || size;
}

ImportOutcome readSuperCat(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    TabbedText file(request.path, progress, TextEncoding::Windows1252);
    ListedCatalog &catalog = volumes.add();
    catalog.setText(CatalogField::Name, QFileInfo(request.path).completeBaseName());
    catalog.setText(CatalogField::Comment, Text::FromSuperCat());
    // Set by a known header line or by an entry with a date; paths alone don't prove the format.
    bool isKnown = false;
    while (file.next()) {
        if (file.line().startsWith('<')) {
            isKnown |= readHeader(file.line(), catalog);
            continue;
        }
        const SuperCatLine entry(file.line());
        if (entry.path.isEmpty())
            continue;
        // For Photos\2005\img.jpg this is 12: the name is img.jpg and the folder Photos\2005\.
        // Without a backslash it is 0, and the file goes to the top level.
        const qsizetype name = entry.path.lastIndexOf('\\') + 1;
        ListedItem item;
        item.name = entry.path.sliced(name);
        item.size = entry.size();
        item.modified = entry.date();
        isKnown |= item.modified != 0;
        catalog.addFile(item, catalog.folderOfPath(QStringView(entry.path).first(name), '\\'));
        if (!goesOn(progress, catalog.count(), item.name))
            break;
    }
    if (isKnown)
        return file.outcome();
    // The catalog was added before the format was known, so it has to go before another format is
    // tried.
    volumes.clear();
    return {ImportOutcome::OtherFormat};
}
