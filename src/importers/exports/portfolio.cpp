/*
 * Turns a tab-separated list with a line of titles into catalogs, one for each volume that its
 * records name. The titles, in several languages, are first resolved to column numbers, and each
 * later line is then read through those numbers into a ListedItem with its picture, EXIF and IPTC
 * values. A second reader of the same file finds out the order of day and month before the first
 * record is converted. Thumbnails come from a separate folder that people are asked for, and a
 * missing one doesn't stop the import.
 */
#include "importers/exports/exports.h"

#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/folderchooser.h"
#include "core/files/fileengine.h"
#include "importers/exports/exports.texts.h"
#include "importers/exports/tabbedtext.h"
#include "importers/lines/columnvalues.h"
#include "importers/values/listedmedia.h"
#include "importers/values/listedpictures.h"

namespace {
using Titles = std::initializer_list<QStringView>;

// A text of the IPTC record, its column, and a column that is preferred if it has a value.
struct PortfolioText {
    QString &(*text)(iptcFullData &);
    Titles titles;
    Titles better = {};
};

// The table below holds plain function pointers, which can't carry a value of their own, so the
// code of the text is a template argument. Fields outside `texts` use small lambdas with the same
// signature.
template <IptcText::Code code>
QString &textOf(iptcFullData &iptc)
{
    return iptc.texts[code];
}

// A row without preferred titles still works: searching for an empty list gives column -1, its
// value is always empty, and iptcOf then takes the ordinary column.
const PortfolioText portfolioTexts[] = {
    {textOf<IptcText::Caption>, {u"Description", u"Beschreibung"}, {u"Long Text"}},
    {textOf<IptcText::CaptionWriter>, {u"Description Writer", u"Autor der Beschreibung", u"FRENCH"}},
    {textOf<IptcText::ObjectName>, {u"IPTC - Title", u"IPTC - Titel", u"IPTC - Titre"}},
    {textOf<IptcText::Headline>, {u"IPTC - Headline", u"IPTC - Überschrift", u"IPTC - Manchette"}},
    {textOf<IptcText::Instructions>, {u"IPTC - Instructions", u"IPTC - Anweisungen"}},
    {textOf<IptcText::Byline>, {u"IPTC - Creator", u"IPTC - Urheber", u"IPTC - Créateur"}, {u"File name"}},
    {textOf<IptcText::BylineTitle>,
        {u"IPTC - Author Title", u"IPTC - Autor Title", u"IPTC - Titre de l'auteur"}, {u"Keyword"}},
    {textOf<IptcText::Credit>, {u"IPTC - Credit"}, {u"Date Field 21"}},
    {textOf<IptcText::Source>, {u"IPTC - Source", u"IPTC - Quelle"}, {u"Year"}},
    {textOf<IptcText::City>, {u"IPTC - City", u"IPTC - Stadt", u"IPTC - Ville"}},
    {textOf<IptcText::State>,
        {u"IPTC - State/Province", u"IPTC - Bundesland/Provinz", u"IPTC - Région/Province"}},
    {textOf<IptcText::Country>, {u"IPTC - Country", u"IPTC - Land", u"IPTC - Pays"}},
    {textOf<IptcText::TransmissionReference>,
        {u"IPTC - Transmission Reference", u"IPTC - Übertragungsreferenz",
            u"IPTC - Référence de transmission"}},
    {textOf<IptcText::Category>, {u"IPTC - Categories", u"IPTC - Kategorien", u"IPTC - Catégories"},
        {u"Categories"}},
    {textOf<IptcText::Keywords>, {u"Keywords", u"Schlüsselwörter", u"Mots-clés"}},
    {textOf<IptcText::CopyrightNotice>, {u"Copyright", u"Droits d'auteur"}},
    {[](iptcFullData &iptc) -> QString & { return iptc.subLocation; },
        {u"IPTC:Core - Location", u"IPTC:Core - Standort", u"IPTC:Core - Emplacement"}, {u"Location"}},
    {[](iptcFullData &iptc) -> QString & { return iptc.usageTerms; },
        {u"IPTC:Core - Rights Usage Terms", u"IPTC:Core - Bedingungen für Rechtenutzung",
            u"IPTC:Core - Termes d'utilisation des droits"}},
    {[](iptcFullData &iptc) -> QString & { return iptc.iccProfile; },
        {u"Color Profile", u"Farbprofil", u"Profil de couleur"}},
};

// Column numbers for the whole file, looked up once. Construct this while the reader stands on the
// line with the titles; the numbers stay valid when it moves on, although `titles` then refers to
// a line with values. A title that isn't found gives -1, which reads as an empty text.
struct PortfolioColumns {
    // Has to stay the first member: the initializers below run in the order of declaration and all
    // use it.
    const TabbedText &titles;

    const qsizetype fileName = titles.column({u"Filename", u"Dateiname", u"Nom de fichier"});
    const qsizetype path =
        titles.column({u"Directory Path", u"Path", u"Verzeichnispfad", u"Chemin du répertoire"});
    const qsizetype volume = titles.column({u"Volume", u"Laufwerk"});
    const qsizetype size = titles.column({u"File Size", u"Dateigröße", u"Taille du fichier"});
    const qsizetype modified = titles.column({u"Modified", u"Modifiziert", u"Changé"});
    const qsizetype created = titles.column({u"Created", u"Erstellt am", u"Créé"});
    const qsizetype number = titles.column({u"Item ID", u"Objekt-ID", u"ID d'élément"});

    const qsizetype urgency = titles.column({u"IPTC - Urgency", u"IPTC - Dringlichkeit", u"IPTC - Urgence"});
    const qsizetype dateCreated =
        titles.column({u"IPTC - Date Created", u"IPTC - Erstellungsdatum", u"IPTC - Date de création"});

    const qsizetype make = titles.column({u"Camera Make", u"Kameramarke", u"Marque d'appareil photo"});
    const qsizetype model = titles.column({u"Camera Model", u"Kameramodell", u"Modèle d'appareil photo"});
    const qsizetype aperture = titles.column({u"EXIF - Aperture", u"EXIF - Blende", u"EXIF - Ouverture"});
    const qsizetype exposure =
        titles.column({u"EXIF - Exposure Time", u"EXIF - Verschlusszeit", u"EXIF - Vitesse de fermeture"});
    const qsizetype speed = titles.column({u"EXIF - ISO Speed", u"EXIF - ISO-Wert", u"EXIF - Vitesse ISO"});
    const qsizetype focalLength =
        titles.column({u"EXIF - Focal Length", u"EXIF - Brennweite", u"EXIF - Nombre F"});
    const qsizetype flash = titles.column({u"EXIF - Flash", u"EXIF - Blitz"});
    const qsizetype taken =
        titles.column({u"EXIF - Date Taken", u"EXIF - Aufnahmedatum", u"EXIF - Date du cliché"});

    const qsizetype width = titles.column({u"Width", u"Breite", u"Largeur"});
    const qsizetype height = titles.column({u"Height", u"Höhe", u"Hauteur"});
    const qsizetype resolution =
        titles.column({u"Vertical Resolution", u"Vertikale Auflösung", u"Résolution verticale"});

    // The row of portfolioTexts with its titles replaced by column numbers, so that no titles are
    // compared for each record.
    struct TextColumn {
        QString &(*text)(iptcFullData &);
        qsizetype column, better;
    };
    const std::vector<TextColumn> texts = textColumns();

private:
    std::vector<TextColumn> textColumns() const
    {
        std::vector<TextColumn> columns;
        for (const PortfolioText &row : portfolioTexts)
            columns.push_back({row.text, titles.column(row.titles), titles.column(row.better)});
        return columns;
    }
};

// Expects `record` to stand on a line with values. `order` tells whether a numeric date such as
// 3/7/2005 starts with the day or the month.
iptcFullData iptcOf(const TabbedText &record, const PortfolioColumns &columns, NumericDate order)
{
    constexpr QChar betweenKeywords(29);
    iptcFullData iptc;
    // The choice is made for each record: with values in both columns the preferred one wins, and
    // if it is empty in this line, the ordinary one is used, even if that is empty too.
    for (const auto &[text, column, better] : columns.texts)
        text(iptc) = record[better].isEmpty() ? record[column] : record[better];
    // Several keywords share one field, with character 29 between them. The record gets carriage
    // returns instead. This must come after the loop, which fills in the keywords.
    iptc.texts[IptcText::Keywords].replace(betweenKeywords, '\r');
    iptc.urgency = qint16(listedShortNumber(record[columns.urgency]));
    iptc.dateCreated = listedDate(record[columns.dateCreated], order);
    return iptc;
}

exifDataRecord exifOf(const TabbedText &record, const PortfolioColumns &columns, NumericDate order)
{
    exifDataRecord exif;
    exif.exifStrings[ExifText::CameraMake] = record[columns.make];
    exif.exifStrings[ExifText::CameraModel] = record[columns.model];
    exif.exifFNumber = convFStopToRational(record[columns.aperture]);
    exif.exifExposureTime = exifConvGetExposureTimeFromString(record[columns.exposure]);
    exif.exifISOSpeedRating = listedShortNumber(record[columns.speed]);
    exif.exifFocalLength = listedNumber(record[columns.focalLength]);
    const QString flash = record[columns.flash];
    // Any text except exactly "No Flash" counts as a fired flash; an empty or absent column counts
    // as none.
    exif.exifFlash = !flash.isEmpty() && flash != QLatin1String("No Flash");
    exif.exifDateTime = listedDate(record[columns.taken], order);
    return exif;
}

// Builds the item without its thumbnail, which readPortfolio adds because it depends on the chosen
// folder.
ListedItem itemOf(const TabbedText &record, const PortfolioColumns &columns, NumericDate order)
{
    constexpr quint64 kilobyte = 1024;
    ListedItem item;
    item.name = record[columns.fileName];
    // The column is taken as kilobytes: 5000000 becomes 5120000000 bytes. That is more than 32
    // bits can hold, so the product is calculated with 64 bits.
    item.size = quint64(listedNumber(record[columns.size])) * kilobyte;
    item.modified = listedDate(record[columns.modified], order);
    item.created = listedDate(record[columns.created], order);
    // Only the vertical resolution is read; it serves for both directions.
    const quint32 resolution = listedNumber(record[columns.resolution]);
    const ListedPicture picture{listedNumber(record[columns.width]), listedNumber(record[columns.height]),
        resolution, resolution, listedPictureType(item.name)};
    // A picture needs both dimensions. Other files, or records without these columns, get no
    // picture values instead of a picture with size 0.
    if (picture.width && picture.height)
        addListed(picture, item.found);
    // The camera decides whether there is an EXIF record at all: with neither make nor model, the
    // aperture, exposure and other values of the line are left out.
    if (!record[columns.make].isEmpty() || !record[columns.model].isEmpty())
        addListed(exifOf(record, columns, order), item.found);
    item.found.add(iptcOf(record, columns, order));
    return item;
}

// Thumbnail number 12345 is 00/00/01/23/p0000012345.jpg or 12345.jpg.
QByteArray thumbnailOf(const QString &number, const QString &folder, const QString &name)
{
    // 16 MB, the limit passed to feLoadFile for one thumbnail.
    constexpr quint64 largest = 16 << 20;
    constexpr int digits = 10;
    const quint32 id = listedNumber(number);
    // An empty folder means that the list has no column with numbers or that no folder was chosen.
    // Neither this nor number 0 is worth a line in the log for each file.
    if (folder.isEmpty() || id == 0)
        return {};
    // Ten digits hold the largest 32-bit number, 4294967295, so the positions cut out below are
    // the same for every number.
    const QString file = QStringLiteral("p%1.jpg").arg(id, digits, 10, QLatin1Char('0'));
    // Character 0 is the p. For p0000012345.jpg the pairs from 1, 3, 5 and 7 are 00, 00, 01 and
    // 23; the last two digits, 45, appear only in the file name.
    const QString inFolders = file.sliced(1, 2) + '/' + file.sliced(3, 2) + '/' + file.sliced(5, 2) + '/'
        + file.sliced(7, 2) + '/' + file;
    // The nested place is tried first, then the file directly in the chosen folder. A file that
    // can't be loaded from the first place doesn't prevent the second attempt.
    for (const QString &place : {inFolders, QString::number(id) + ".jpg"}) {
        const QString path = pathInside(folder, place);
        QByteArray jpeg;
        if (!path.isNull() && feLoadFile(path, &jpeg, largest) == Result::Ok)
            return jpeg;
    }
    TavLog(QStringLiteral("Portfolio Importer: failed to load thumbnail for %1 (idx: %2 path: %3)")
               .arg(name, number, folder + '/' + inFolders));
    return {};
}

// The import runs in a job, but the chooser belongs on the main thread. An empty result means that
// there are no thumbnails to look for.
QString askForThumbnails()
{
    QString folder;
    const auto choose = [&folder] {
        folder = ask<FolderChooser>()->chooseFolder(Text::ChooseThumbnailFolder(), Text::Choose(), {});
    };
    // The lambda writes to a local variable that is returned right after this, so the call must
    // not return before the choice is made.
    RunLoop::onMain(choose, true);
    return folder;
}
}

ImportOutcome readPortfolio(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    TabbedText file(request.path, progress);
    // Goes to the line with the titles. The columns and the number of fields have to be taken
    // before the next call replaces that line.
    file.next();
    const PortfolioColumns columns{file};
    const qsizetype fields = file.size();
    if (columns.fileName < 0)
        return {ImportOutcome::OtherFormat, Text::PortfolioWithoutFileName()};
    if (columns.path < 0)
        return {ImportOutcome::OtherFormat, Text::PortfolioWithoutPath()};
    // Asked only after the checks above, so that a file of another format never opens the chooser,
    // and only if the list has numbers to find thumbnails by.
    const QString thumbnails = columns.number < 0 ? QString() : askForThumbnails();
    // Looking at dates moves a reader forward, so this gets one of its own and `file` stays on the
    // titles.
    TabbedText ahead(request.path, progress);
    const NumericDate order = orderOfDates(ahead, NumericDate::DayFirst,
        {columns.modified, columns.created, columns.dateCreated, columns.taken}, progress);

    quint64 count = 0;
    while (file.next()) {
        const QString path = file[columns.path];
        // A line with fewer fields than there are titles isn't taken as a record, nor is one
        // without a name or path. Such lines are skipped without making the import fail.
        if (file.size() < fields || file[columns.fileName].isEmpty() || path.isEmpty())
            continue;
        const QString volume = file[columns.volume];
        // Without a value for the volume, the first part of the path names it: Disk for
        // Disk:Photos:2005:img.jpg. Records of different volumes can alternate, so the catalog is
        // looked up for each one.
        ListedCatalog &catalog = volumes.volume(volume.isEmpty() ? path.section(':', 0, 0) : volume);
        catalog.setText(CatalogField::Comment, Text::FromPortfolio());
        ListedItem item = itemOf(file, columns, order);
        item.found.thumbnail = thumbnailOf(file[columns.number], thumbnails, item.name);
        // Leaves out the first part, which stands for the volume, and the last.
        // Disk:Photos:2005:img.jpg gives Photos:2005, and so does Disk:Photos:2005: because its
        // last part is empty.
        catalog.addFile(item, catalog.folderOfPath(path.section(':', 1, -2), ':'));
        // After a stop the items so far stay in `volumes`; the caller learns of the stop from the
        // progress.
        if (!goesOn(progress, ++count, item.name))
            break;
    }
    return file.outcome();
}
