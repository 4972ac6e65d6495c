/*
 * Turns the text listing of a BRU archive into one tape catalog. Lines that describe a file become
 * its entries, and the other lines are searched for the label, the archive ID and the start of the
 * backup. These are used only after the last line, when the ID also leads to the log of the
 * backup, whose labeling instruction becomes the comment.
 */
#include "importers/tapes/tapes.h"

#include "core/formats/textfileparser.h"
#include "importers/lines/columnvalues.h"
#include "importers/tapes/tapemedium.h"
#include "importers/tapes/tapes.texts.h"

#include <QFileInfo>

namespace {

// A line for one file of the archive, such as "VL: f|1|2048|     /Volumes/Tape Source/a/b". Folders end with
// "/".
struct BruEntry {
    static constexpr qsizetype valuesStart = 5;

    static bool isIn(QStringView line)
    {
        return line.startsWith(u"VL:", Qt::CaseInsensitive) && line.contains('/');
    }

    // The line must have passed isIn(), because the code relies on finding a "/".
    explicit BruEntry(QStringView line)
    {
        static constexpr QStringView volumes = u"/Volumes/";
        const qsizetype mounted = line.indexOf(volumes);
        // The path starts after "/Volumes/", so the volume's name becomes the top folder: "Tape
        // Source/a/b". Without that prefix it starts after the first "/".
        const qsizetype start = mounted < 0 ? line.indexOf('/') + 1 : mounted + volumes.size();
        path = line.sliced(start);
        // For the line above, the part from the fifth character on is "|1|2048|" and spaces. It
        // splits into an empty value, "1", "2048" and the spaces, so the size is at index 2.
        const auto values = line.first(mounted < 0 ? start - 1 : mounted).mid(valuesStart).split('|');
        size = values.size() > 2 ? listedSize(values[2]) : 0;
    }

    // Points into the line, which must therefore outlive the entry.
    QStringView path;
    quint64 size = 0;
};

// Next to the listing is the log of the backup, which told people how to label the tape.
QString labelInLog(const QString &listing, const QString &archiveID)
{
    const QString path = QFileInfo(listing).dir().filePath(archiveID + "_Run.log");
    // The ID comes from the listing and becomes part of a file name, so one with "/" would lead to
    // another folder.
    if (archiveID.isEmpty() || archiveID.contains('/') || QFileInfo(path).isSymLink()
        || !QFileInfo(path).isFile())
        return {};
    const auto lines = TextFileParser::openForeignList(path);
    for (QString line = lines->readLine(); !line.isNull(); line = lines->readLine()) {
        if (line.contains(u"Please label the tape or set from the", Qt::CaseInsensitive))
            return lines->readLine();
    }
    return {};
}

}

ImportOutcome readBru(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto lines = TextFileParser::openForeignList(request.path);
    ListedCatalog &catalog = volumes.add();
    catalog.ignoreInvisible(request.ignoresInvisible);
    QString label, archiveID, started;
    quint64 entries = 0;
    for (QString line = lines->readLine(); !line.isNull() && !progress.isCancelled();
         line = lines->readLine()) {
        if (!BruEntry::isIn(line)) {
            // Takes the rest of the line after the mark. Without the mark the value stays, and a
            // later line with it replaces an earlier value.
            const auto read = [&line](QStringView mark, QString &value) {
                const qsizetype at = line.indexOf(mark, 0, Qt::CaseInsensitive);
                if (at >= 0)
                    value = line.sliced(at + mark.size()).trimmed();
            };
            read(u"label = ", label);
            read(u"archive ID = ", archiveID);
            read(u"Started:", started);
            continue;
        }
        const BruEntry entry(line);
        ListedItem item;
        item.name = nameInPath(entry.path).toString();
        item.size = entry.size;
        if (item.name.isEmpty())
            continue;
        const quint32 parent = catalog.folderOfPath(folderInPath(entry.path), '/');
        entry.path.endsWith('/') ? catalog.addFolder(item, parent) : catalog.addFile(item, parent);
        goesOn(progress, ++entries, item.name);
    }
    // Without a single usable file line, the text counts as some other format.
    if (entries == 0)
        return {ImportOutcome::OtherFormat};
    const QString instruction = labelInLog(request.path, archiveID);
    catalog.setText(CatalogField::Name, Text::BruTapeName(label, archiveID));
    catalog.setText(CatalogField::Comment, instruction.isEmpty() ? Text::FromBru() : instruction);
    catalog.block().mVolumeType = tapeVolume;
    catalog.block().mVolumeCreated = convConvertBRUDateToMacTime(started);
    return {lines->hasFailed() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
