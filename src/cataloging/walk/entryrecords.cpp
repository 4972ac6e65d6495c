#include "cataloging/walk/entryrecords.h"

#include "cataloging/update/archivekinds.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "metadata/readers/readers.h"
#include "platform/files/attributes.h"
#include "platform/volumes/volumes.h"

#include <QtEndian>

namespace {
namespace FinderFlag {
enum : quint16 { Colour = 7 << 1, CustomIcon = 1 << 10, Hidden = 1 << 14, Alias = 1 << 15 };
}
constexpr char iconFile[] = "Icon\r";

bool isOneOf(const QByteArray &path, std::initializer_list<const char *> paths)
{
    return std::any_of(
        paths.begin(), paths.end(), [&](const char *one) { return qstricmp(path.constData(), one) == 0; });
}

class Recorder {
public:
    Recorder(const ScanSource &source, const FoundFolder &folder, const platform::FolderEntry &entry)
        : m_source(source)
        , m_settings(source.settings)
        , m_folder(folder)
        , m_entry(entry)
    {
    }

    std::optional<FoundEntry> record();

private:
    bool caAddFile();
    bool caAddFolder();
    void caAddSimpleItem();
    bool caIsFileInvisible() const;
    bool isFolderLeftOut() const;
    bool wantsFolderIcon() const;
    ArchiveKind archiveKind() const;
    void recordSparseBundle();
    void addLabel();
    void addCommentAndTags();
    void openFolder(bool ignoresInvisibles);

    QByteArray path() const { return m_folder.pathOf(m_entry.name); }
    QString name() const { return fileNameText(m_entry.name.toByteArray()); }
    bool isHidden() const
    {
        return m_entry.name.startsWith('.') || m_finder.flags & FinderFlag::Hidden
            || (m_entry.kind == platform::FolderEntry::Folder
                && platform::belongsToOtherSystem(QFile::decodeName(path())));
    }

    const ScanSource &m_source;
    const catSettingsBlock &m_settings;
    const FoundFolder &m_folder;
    const platform::FolderEntry &m_entry;
    platform::TypeAndCreator m_finder;
    FoundEntry m_found;
};

std::optional<FoundEntry> Recorder::record()
{
    using Entry = platform::FolderEntry;
    if (m_entry.kind == Entry::Link && m_settings.ignoreAliases)
        return {};
    m_found.name = m_entry.name;
    m_found.isOutOfReach = m_entry.error != 0;
    m_found.record.created = m_source.minutes(m_entry.birth);
    m_found.record.modified = m_source.minutes(m_entry.modified);
    if (m_entry.error || (m_entry.kind == Entry::Link && m_source.walker == ScanSource::Walker::Tree)) {
        caAddSimpleItem();
    } else {
        if (m_entry.hasAttributes)
            m_finder = platform::fileTypeAndCreator(path()).value_or(m_finder);
        if (!(m_entry.kind == Entry::Folder ? caAddFolder() : caAddFile()))
            return {};
        addLabel();
        addCommentAndTags();
    }
    if (const QByteArray other = otherCatalogName(m_entry.name); !other.isNull())
        m_found.values.insert(ItemField::Name, other);
    return std::move(m_found);
}

void Recorder::caAddSimpleItem()
{
    if (m_entry.kind == platform::FolderEntry::Folder)
        m_found.record.flags = ItemFlag::Folder;
    if (m_entry.kind == platform::FolderEntry::Link)
        m_found.record.flags = ItemFlag::Alias;
    m_found.record.setSize(m_entry.size);
}

bool Recorder::caIsFileInvisible() const
{
    return isHidden() || m_entry.name == iconFile
        || (m_folder.path == "/" && isOneOf(path(), {"/etc", "/tmp", "/var", "/installer.failurerequests"}));
}

bool Recorder::caAddFile()
{
    const bool heedsAliases = m_settings.typeCreator || m_settings.ignoreAliases;
    const bool isAlias =
        m_entry.kind == platform::FolderEntry::Link || (heedsAliases && m_finder.flags & FinderFlag::Alias);
    if ((isAlias && m_settings.ignoreAliases) || (m_folder.ignoresInvisibles && caIsFileInvisible()))
        return false;
    const DatabaseSettings &database = m_source.database;
    if (!database.ignoredFileSuffixes.isEmpty() && database.dbSettingsIgnoreFileNamed(name()))
        return false;

    ItemRecord &record = m_found.record;
    record.flags = isAlias ? quint32(ItemFlag::Alias) : 0;
    record.setSize(m_entry.size);
    if (m_settings.typeCreator && m_entry.hasAttributes) {
        record.type = qbswap(m_finder.type);
        record.creator = qbswap(m_finder.creator);
        record.setSize(m_entry.size + platform::resourceForkSize(path()));
        m_found.wantsIcon = m_finder.flags & FinderFlag::CustomIcon;
    }
    m_found.isPlainFile = m_entry.kind == platform::FolderEntry::File;
    m_found.touched = m_entry.touched;
    if (!isAlias)
        m_found.archiveKind = archiveKind();
    m_found.sharedInode = m_entry.hasOtherNames ? m_entry.inode : 0;
    if (m_found.isPlainFile && m_entry.size && !m_entry.hasOtherNames)
        m_found.fileNumber = m_source.fileNumber(m_entry.inode, m_entry.ownBirth);
    m_found.isForReaders = !isAlias
        && (m_settings.fileCheck || m_found.wantsIcon || readersMayTake(m_entry.name, record, m_settings));
    return true;
}

bool Recorder::isFolderLeftOut() const
{
    const QByteArray here = path();
    return isOneOf(here, {"/Volumes", "/System/Volumes"}) || m_source.database.dbSettingsIgnoreFolder(name())
        || (m_settings.sourceIsVolumeRoot && here.toLower().contains("/library/mobile documents"));
}

bool Recorder::wantsFolderIcon() const
{
    const bool isApplication = m_found.record.flags & ItemFlag::Package
        && (m_entry.name.endsWith(".app") || m_entry.name.endsWith(".APP"));
    if (isApplication && m_settings.allFolderIcons)
        return true;
    platform::FileId file;
    return m_settings.folderIcons
        && ((m_settings.typeCreator && m_finder.flags & FinderFlag::CustomIcon)
            || platform::fileId(path() + '/' + iconFile, &file) == 0);
}

bool Recorder::caAddFolder()
{
    const bool isMusicPlayer = isHidden() && m_folder.level == 1 && m_settings.sourceIsVolumeRoot
        && m_entry.name == musicPlayerFolder;
    if ((isHidden() && m_folder.ignoresInvisibles && !isMusicPlayer) || isFolderLeftOut())
        return false;
    const bool hasSuffix = m_entry.name.contains('.');
    const bool isPackage = hasSuffix && !m_entry.isMountPoint
        && (platform::isPackage(path())
            || (m_folder.listed && m_folder.listed->holds(path() + "/Contents/Info.plist")));
    const bool isClosed = isPackage && m_settings.ignorePackageContents;
    m_found.record.flags = ItemFlag::Folder | (isPackage ? quint32(ItemFlag::Package) : 0);
    m_found.wasHidden = isHidden();
    m_found.isOnOtherDisk = m_entry.isMountPoint;
    if (m_entry.isMountPoint)
        return true;

    m_found.record.creator = m_source.folderNumber(m_entry.inode, m_entry.ownBirth);
    if (isPackage && isSparseBundleName(m_entry.name))
        recordSparseBundle();
    if (m_found.archiveKind != ArchiveKind::None)
        return true;
    if (m_folder.listed && isClosed && m_settings.bundleSizes)
        m_found.record.setSize(m_folder.sizeOfSubfolder(m_entry.name));
    m_found.wantsIcon = wantsFolderIcon();
    const bool readsBundles = m_settings.videoMeta || m_settings.photoMeta || m_settings.textPreviews;
    m_found.isForReaders =
        m_found.wantsIcon || (hasSuffix && readsBundles) || (isClosed && m_settings.bundleSizes);
    if (!isClosed && m_source.opensFoldersAt(m_folder.level))
        openFolder(
            m_folder.ignoresInvisibles && !(isMusicPlayer && m_source.walker == ScanSource::Walker::List));
    return true;
}

ArchiveKind Recorder::archiveKind() const
{
    return m_source.opensArchivesAt(m_folder.level) ? caIsArchiveFile(m_entry.name, m_source)
                                                    : ArchiveKind::None;
}

// Records a sparse bundle as one file, which is what people see. Changes inside it affect its band files but
// not the date of its top folder.
void Recorder::recordSparseBundle()
{
    constexpr qint64 nanoseconds = 1'000'000'000;
    ItemRecord &record = m_found.record;
    m_found.archiveKind = archiveKind();
    if (m_found.archiveKind != ArchiveKind::None)
        record.setSize(m_folder.sizeOfSubfolder(m_entry.name));
    std::vector<platform::FolderItem> bands;
    platform::listFolder(path() + "/bands", &bands);
    for (const platform::FolderItem &band : bands)
        record.modified = qMax(record.modified, m_source.minutes(band.file.modified / nanoseconds));
}

void Recorder::openFolder(bool ignoresInvisibles)
{
    m_found.contents = m_folder.subfolder(m_entry.name);
    m_found.contents->ignoresInvisibles = ignoresInvisibles;
    // Changes of its contents would also change its modification date.
    m_found.contents->renamed =
        std::max(m_folder.renamed, m_entry.touched > m_entry.modified ? m_entry.touched : 0);
}

void Recorder::addLabel()
{
    constexpr quint32 labelOfColour[] = {0, 7, 4, 6, 5, 3, 1, 2};
    if (!m_settings.ignoreLabels)
        m_found.record.flags |= labelOfColour[(m_finder.flags & FinderFlag::Colour) >> 1]
            << ItemFlag::LabelShift;
}

void Recorder::addCommentAndTags()
{
    m_found.hasAttributes = m_entry.hasAttributes;
    if (!m_entry.hasAttributes)
        return;
    const auto add = [&](quint32 field, const QString &text) {
        if (!text.isEmpty())
            m_found.values.insert(field, PMRStringGetUTF8Bytes(text));
    };
    if (m_settings.finderComments && !(m_found.record.flags & ItemFlag::Alias))
        add(ItemField::Comment, feCopyFinderComment(fileNameText(path())));
    if (m_settings.finderTags)
        add(ItemField::FinderTags, feCopyItemTags(fileNameText(path()), m_settings.openMetaTags));
}
}

std::optional<FoundEntry> recordEntry(
    const ScanSource &source, const FoundFolder &folder, const platform::FolderEntry &entry)
{
    return Recorder(source, folder, entry).record();
}
