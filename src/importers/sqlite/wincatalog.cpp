/*
 * Reads a WinCatalog library and makes one catalog for each of its volumes. The items form a tree
 * that is walked with a list of waiting items instead of recursion: an item is taken from the end,
 * its details are looked up by its key in several tables, and the children of a folder are put on
 * the list. A folder is added to the catalog before its children are listed, so they know their
 * parent's ID. A set of keys shared by all volumes keeps an item from being read twice.
 */
#include "importers/sqlite/sqlite.h"

#include "catalog/records/exifvalues.h"
#include "cataloging/listings/listedcatalog.h"
#include "cataloging/request/importertools.h"
#include "importers/sqlite/sqlite.texts.h"
#include "importers/sqlite/sqlitefile.h"
#include "importers/values/listedmedia.h"

#include <QSet>

namespace {
// Reads "2005-03-07 12:00:00".
MacSeconds volumeDate(const QString &text)
{
    // Splits at the first space: "2005-03-07" is the date and "12:00:00" the time. Without a
    // space, the time is empty.
    return convGetMacTimeFromWhereIsItDateAndTimeString(text.section(' ', 0, 0), text.section(' ', 1));
}

class WinCatalog {
public:
    // The column numbers used below are places in these lists, counted from 0, so text(2) of
    // m_volumeInfo is root_path. A change to a list must be made there, too.
    WinCatalog(SqliteFile &file, ListedVolumes &volumes, Progress &progress)
        : m_file(file)
        , m_volumes(volumes)
        , m_progress(progress)
        , m_volumeInfo(
              file, "w3_volumeInfo", "id_item", "size_total,size_free,root_path,date_added,date_updated")
        , m_children(file, "w3_decent", "id_parent", "id_item")
        , m_items(file, "w3_items", "id", "name,comments,itype")
        , m_files(file, "w3_fileInfo", "id_item", "size,date_create,date_change")
        , m_pictures(file, "w3_picture", "id_item", "data")
        , m_exif(file, "w3_exifInfo", "id_item",
              "width,height,camera_make,camera_model,comments,date_taken,aperture_number,focal_length,"
              "exposure_time,iso_equivalent,version,flash_used")
        , m_songs(file, "w3_id3Info", "id_item",
              "artist,album,year,genre,title,comments,duration,channels,bitrate,sample_rate,track,lyrics")
    {
    }

    void read()
    {
        std::vector<qint64> volumes;
        SqliteQuery query(m_file, "select id_volume from w3_volumes");
        while (query.next())
            volumes.push_back(query.number(0));
        // Volumes count as seen from the start, so a damaged tree that contains a volume can't
        // open it again as a folder.
        m_seen = QSet<qint64>(volumes.begin(), volumes.end());
        m_progress.setTotal(m_file.countRows("w3_items"));
        for (const qint64 volume : volumes) {
            if (m_progress.isCancelled())
                return;
            ListedCatalog &catalog = m_volumes.add();
            describe(volume, catalog);
            readItems(volume, catalog);
            // Stop leaves this volume incomplete, so it is removed. Volumes that were completed
            // before stay.
            if (m_progress.isCancelled())
                m_volumes.removeLast();
        }
    }

private:
    struct Child {
        qint64 key = 0;
        quint32 parent = 0; // the parent's ID in the catalog
    };

    void describe(qint64 volume, ListedCatalog &catalog)
    {
        // A volume is also an item, and its name is stored there.
        m_items.find(volume);
        if (m_items.next())
            catalog.setText(CatalogField::Name, m_items.row().text(0));
        catalog.setText(CatalogField::Comment, Text::FromWinCatalog());
        m_volumeInfo.find(volume);
        if (!m_volumeInfo.next())
            return;
        const SqliteQuery &row = m_volumeInfo.row();
        dbmemCatBlock &block = catalog.block();
        // A negative size becomes 0. Without this, -1 would turn into 18446744073709551615.
        block.mSizeOfVolume = quint64(std::max<qint64>(0, row.number(0)));
        block.mFreeSpaceOnVolume = quint64(std::max<qint64>(0, row.number(1)));
        catalog.setText(CatalogField::FolderPath, row.text(2));
        // A date of 0 isn't stored, so the block keeps the creation date it already has.
        if (const MacSeconds added = volumeDate(row.text(3)))
            block.mCatalogCreated = added;
        block.mCatalogUpdated = volumeDate(row.text(4));
    }

    void readItems(qint64 volume, ListedCatalog &catalog)
    {
        std::vector<Child> open;
        // The volume isn't added as a folder, so its direct children get the parent 0.
        openFolder(volume, 0, open);
        while (!open.empty() && !m_progress.isCancelled()) {
            const Child child = open.back();
            open.pop_back();
            readItem(child, catalog, open);
        }
    }

    // In a damaged library, folders could contain each other.
    void openFolder(qint64 key, quint32 id, std::vector<Child> &open)
    {
        const size_t first = open.size();
        m_children.find(key);
        // Reads all children at once, because m_children is shared by all folders and the next
        // find() would drop the rest.
        while (m_children.next()) {
            const qint64 child = m_children.row().number(0);
            // The set grows only if the key is new. A child that was met before is left out, which
            // ends any cycle.
            const qsizetype before = m_seen.size();
            m_seen.insert(child);
            if (m_seen.size() > before)
                open.push_back({child, id});
        }
        // Items are taken from the end, so the new part is reversed: children 1, 2, 3 are stored
        // as 3, 2, 1 and read as 1, 2, 3. Entries before `first` wait until this folder is done.
        std::reverse(open.begin() + ptrdiff_t(first), open.end());
    }

    void readItem(const Child &child, ListedCatalog &catalog, std::vector<Child> &open)
    {
        constexpr qint64 folderKind = 200;
        m_items.find(child.key);
        // A key without an item is dropped, and its children are never looked up.
        if (!m_items.next())
            return;
        ListedItem item;
        item.name = m_items.row().text(0);
        item.comment = m_items.row().text(1);
        goesOn(m_progress, ++m_done, item.name);
        if (m_items.row().number(2) == folderKind) {
            openFolder(child.key, catalog.addFolder(item, child.parent), open);
            return;
        }
        m_files.find(child.key);
        if (m_files.next()) {
            item.size = quint64(std::max<qint64>(0, m_files.row().number(0)));
            item.created = convConvertCumulusDateTime(m_files.row().text(1));
            item.modified = convConvertCumulusDateTime(m_files.row().text(2));
        }
        readExif(child.key, item.name, item.found);
        readSong(child.key, item.found);
        // Only the first picture of an item is used.
        m_pictures.find(child.key);
        if (m_pictures.next())
            item.found.thumbnail = m_pictures.row().data(0);
        catalog.addFile(item, child.parent);
    }

    // Adds up to two results, the picture's dimensions and the Exif data, each only if the row has
    // enough for it.
    void readExif(qint64 key, const QString &fileName, ReaderResult &found)
    {
        m_exif.find(key);
        if (!m_exif.next())
            return;
        const SqliteQuery &row = m_exif.row();
        const ListedPicture picture{.width = listedNumber(row.text(0)),
            .height = listedNumber(row.text(1)),
            .type = listedPictureType(fileName)};
        if (picture.width && picture.height)
            addListed(picture, found);
        const QString make = row.text(2), model = row.text(3), comment = row.text(4), date = row.text(5);
        // Make, model, comment and date decide whether there is Exif data. A row with only an
        // aperture, for example, adds none.
        if (make.isEmpty() && model.isEmpty() && comment.isEmpty() && date.isEmpty())
            return;
        exifDataRecord exif;
        exif.exifStrings[ExifText::CameraMake] = make;
        exif.exifStrings[ExifText::CameraModel] = model;
        exif.exifStrings[ExifText::UserComment] = comment;
        exifSetCaptureDate(exif, convISODateStringToNSDate(date));
        exif.exifFNumber = importerToolsConvertRational(row.text(6));
        exif.exifFocalLength =
            listedNumber(QString::number(importerToolsConvertRationalToDouble(row.text(7))));
        exif.exifExposureTime = importerToolsConvertRational(row.text(8));
        exif.exifISOSpeedRating = listedShortNumber(row.text(9));
        const QString version = row.text(10);
        // From four characters on, the first is replaced by "0" and the next three are kept, so
        // "0221" stays the same and "?221" becomes "0221". Shorter texts are passed on unchanged.
        exif.exifVersion = listedExifVersion(version.size() < 4 ? version : '0' + version.mid(1, 3));
        exif.exifFlash = row.number(11) != 0;
        addListed(exif, found);
    }

    void readSong(qint64 key, ReaderResult &found)
    {
        m_songs.find(key);
        if (!m_songs.next())
            return;
        const SqliteQuery &row = m_songs.row();
        mp3CompressedTags song;
        song.album = row.text(1);
        song.title = row.text(4);
        song.duration = listedDuration(row.text(6));
        // A row without album, title and duration doesn't make the file a song, even if it has an
        // artist or genre.
        if (song.album.isEmpty() && song.title.isEmpty() && song.duration == 0)
            return;
        song.artist = row.text(0);
        song.year = importerToolsConvertStringToYearOnly(row.text(2));
        song.genre = row.text(3);
        song.comment = row.text(5);
        // Only exactly 1 is mono. A missing number is read as 0 and so gives stereo.
        song.channelMode = row.number(7) == 1 ? mp3CompressedTags::Mono : mp3CompressedTags::Stereo;
        song.bitRate = listedNumber(row.text(8));
        song.sampleRate = listedNumber(row.text(9));
        readListedTrack(row.text(10), song);
        song.lyrics = row.text(11);
        addListed(song, found);
    }

    SqliteFile &m_file;
    ListedVolumes &m_volumes;
    Progress &m_progress;
    SqliteRows m_volumeInfo, m_children, m_items, m_files, m_pictures, m_exif, m_songs;
    // Keys of the volumes and of all items that have been put on the list so far.
    QSet<qint64> m_seen;
    quint64 m_done = 0;
};
}

ImportOutcome readWinCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    SqliteFile file(request.path, progress);
    // Only these tables are required. If one of the others is missing, its lookups find no rows
    // and the items lack those details.
    if (!file.hasTables({"w3_volumes", "w3_items", "w3_decent"}))
        return file.withoutTables();
    WinCatalog(file, volumes, progress).read();
    // Volumes that were read before an error stay in the list, and the outcome tells about the
    // trouble. Stop isn't an error here.
    return file.outcome();
}
