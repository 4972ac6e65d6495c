#include "importers/exports/exports.h"

#include "core/values/conversions.h"
#include "importers/exports/exports.texts.h"
#include "importers/exports/tabbedtext.h"
#include "importers/lines/writtendate.h"
#include "importers/values/listedfolder.h"

#include <QSet>

namespace {
struct DiskCatalogMakerColumns {
    const TabbedText &titles;

    const qsizetype name = titles.column({u"Name", u"Nome"});
    const qsizetype path = titles.column({u"Path", u"Pfad", u"Percorso"});
    const qsizetype size = titles.column({u"Größe", u"Size", u"Dimensione"});
    const qsizetype comment = titles.column({u"Kommentar", u"Comments"});
    const qsizetype modified = titles.column({u"Änderungsdatum", u"Date Modified", u"Ultima modifica"});
    const qsizetype created = titles.column({u"Date Created", u"Creato", u"Erstelldatum"});
    const qsizetype kind = titles.column({u"Typ", u"Type", u"Kind", u"Genere"});
};

// "1.234.567" or "1,2 MB"
quint64 sizeOf(const QString &text)
{
    return text.contains(' ') ? convGetSizeFromStringWithUnit(text) : QString(text).remove('.').toULongLong();
}

TMTime dayFirstDate(const QString &text)
{
    return convCFDateRefToTamblorTime(writtenDate(text, NumericDate::DayFirst));
}

bool isFolderKind(const TabbedText &line, qsizetype column)
{
    static const QSet<QString> kinds{
        "ordner", "folder", "cartella", "zip archive", "zip archiv", "archivio zip"};
    constexpr qsizetype fieldsOfFolder = 2;
    return line.size() == fieldsOfFolder || kinds.contains(line[column].toLower());
}

bool isVolumeKind(const QString &kind)
{
    return kind.compare(u"disk", Qt::CaseInsensitive) == 0
        || kind.compare(u"disco USB", Qt::CaseInsensitive) == 0;
}

// Where an item lies, from the volume down.
struct ItemPlace {
    QString path; // joined by ":"
    QString name;

    QString volume() const { return path.section(':', 0, 0); }
    QString folder() const { return path.section(':', 0, -2); }
};

ItemPlace placeOf(const TabbedText &line, const DiskCatalogMakerColumns &columns)
{
    if (columns.path >= 0 && columns.name >= 0) {
        const QString folder = line[columns.path], name = line[columns.name];
        return {folder + (folder.endsWith(':') ? "" : ":") + name, name};
    }
    const QString path = line[std::max<qsizetype>(0, columns.path)];
    return {path, path.section(':', -1)};
}

class DiskCatalogMakerList {
public:
    explicit DiskCatalogMakerList(ListedVolumes &volumes)
        : m_volumes(volumes)
    {
    }

    void add(const TabbedText &line, const DiskCatalogMakerColumns &columns, const ItemPlace &place)
    {
        ListedCatalog &catalog = *(m_last = &m_volumes.volume(place.volume()));
        if (catalog.isEmpty())
            begin(catalog, place);
        ListedItem item;
        item.name = place.name;
        item.size = sizeOf(line[columns.size]);
        item.hasOwnSize = item.size > 0;
        item.comment = line[columns.comment];
        item.created = dayFirstDate(line[columns.created]);
        item.modified = dayFirstDate(line[columns.modified]);
        const quint32 parent = m_folders.value(place.folder());
        if (parent == 0)
            catalog.block().mSizeOfVolume += item.size;
        if (isFolderKind(line, columns.kind))
            m_folders.insert(place.path, catalog.addFolder(item, parent));
        else
            catalog.addFile(item, parent);
    }

    void end()
    {
        if (m_last)
            m_last->setText(CatalogField::Comment, Text::LastFromDiskCatalogMaker());
    }

private:
    // The first item lies in the folder that was catalogued.
    static void begin(ListedCatalog &catalog, const ItemPlace &first)
    {
        catalog.setText(CatalogField::Comment, Text::FromDiskCatalogMaker());
        setListedFolder(catalog, {first.volume(), first.folder().split(':', Qt::SkipEmptyParts).mid(1)});
    }

    ListedVolumes &m_volumes;
    ListedCatalog *m_last = nullptr;
    QHash<QString, quint32> m_folders; // IDs by path, of all volumes
};
}

ImportOutcome readDiskCatalogMaker(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    TabbedText file(request.path, progress);
    if (file.next() && file.size() < 2)
        file.next();
    const DiskCatalogMakerColumns columns{file};
    if (columns.name < 0 && columns.path < 0)
        return {ImportOutcome::OtherFormat};
    const qsizetype fields = file.size(), needed = std::max(columns.name, columns.path);
    DiskCatalogMakerList list(volumes);
    quint64 count = 0;
    while (file.next()) {
        if (file.size() > fields) { // a name with a tab
            if (file[0].trimmed().isEmpty())
                continue;
            file.joinFirstFields();
        }
        if (columns.path >= 0 && file.size() <= needed)
            continue;
        const ItemPlace place = placeOf(file, columns);
        if (columns.path < 0 && !place.path.contains(':')) {
            const bool hasBegun = !volumes.isEmpty();
            return {hasBegun ? ImportOutcome::Trouble : ImportOutcome::OtherFormat,
                Text::DiskCatalogMakerWithoutPath()};
        }
        if (isVolumeKind(file[columns.kind]) || place.folder().isEmpty())
            continue;
        list.add(file, columns, place);
        if (!goesOn(progress, ++count, place.name))
            break;
    }
    list.end();
    return file.outcome();
}
