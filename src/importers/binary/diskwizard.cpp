#include "importers/binary/binary.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/macrecord.h"
#include "importers/values/laterfolders.h"

// The file begins with
//    0  u32  position of the first entry at the top level
//    4  u16  0 if there is none
//    6  u32  volume created    10  u32  modified
//   14  u16  number of blocks of the volume
//   16  u32  bytes per block
//   20  u16  free blocks
//   28       volume name
// An entry:
//    0  u16  kind
//    2  u32  position of the next entry in the same folder; 0: this is the last one
//    6  u32  folder: position of the first entry in it; 0: empty
//   10       name, up to 31 characters
//   42  u32  created    46  u32  modified
//   56   4   file: type, 60  4  creator, 64  u32  bytes
namespace {
struct WizardFolder {
    quint32 id = 0;
    quint32 firstEntry = 0;
};

class DiskWizardReader {
public:
    DiskWizardReader(QByteArrayView bytes, ListedCatalog &catalog, Progress &progress)
        : m_file(bytes)
        , m_catalog(catalog)
        , m_progress(progress)
    {
    }

    bool read(quint32 firstEntry) // false if some entries could not be read
    {
        walkLaterFolders(WizardFolder{0, firstEntry}, m_progress,
            [this](
                const WizardFolder &folder, std::vector<WizardFolder> &found) { readChain(folder, found); });
        return m_isWhole;
    }

private:
    enum Kind : quint16 { File = 1, Folder, FolderInArchive, FileInArchive, OtherFolderInArchive };

    void readChain(const WizardFolder &folder, std::vector<WizardFolder> &found)
    {
        constexpr quint64 folderSize = 56, fileSize = 68;
        for (quint32 place = folder.firstEntry; place != 0;) {
            const quint16 kind = m_file.look(place, folderSize).u16(0);
            const bool isFile = kind == File || kind == FileInArchive;
            const MacRecord entry = m_file.take(place, isFile ? fileSize : folderSize);
            m_isWhole = m_isWhole && !entry.isEmpty();
            if (entry.isEmpty() || !goesOn(m_progress, m_catalog.count(), macText(entry.text(10))))
                return;
            if (kind >= File && kind <= OtherFolderInArchive)
                add(entry, isFile, folder.id, found);
            place = entry.u32(2);
        }
    }

    void add(const MacRecord &entry, bool isFile, quint32 parent, std::vector<WizardFolder> &found)
    {
        constexpr int longestName = 31;
        ListedItem item;
        item.name = macFileName(entry.text(10, longestName));
        item.flags = flagIf(entry.u16(0) > Folder, ItemFlag::Archive);
        item.created = entry.date(42);
        item.modified = entry.date(46);
        if (!isFile) {
            const quint32 id = m_catalog.addFolder(item, parent);
            if (const quint32 firstEntry = entry.u32(6))
                found.push_back({id, firstEntry});
            return;
        }
        item.type = entry.code(56);
        item.creator = entry.code(60);
        item.size = entry.u32(64);
        m_catalog.addFile(item, parent);
    }

    RecordFile m_file;
    ListedCatalog &m_catalog;
    Progress &m_progress;
    bool m_isWhole = true;
};
}

ImportOutcome readDiskWizard(
    QByteArrayView bytes, const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    constexpr qsizetype headerSize = 60;
    const MacRecord header(bytes.first(qMin(bytes.size(), headerSize)));
    const quint32 blockSize = header.u32(16);
    ListedCatalog &catalog = addOnlyDisk(request, volumes, header.text(28), Text::FromDiskWizard());
    catalog.block().mSizeOfVolume = quint64(header.u16(14)) * blockSize;
    catalog.block().mFreeSpaceOnVolume = quint64(header.u16(20)) * blockSize;
    catalog.block().mVolumeCreated = header.u32(6);
    catalog.block().mVolumeModified = header.u32(10);
    const quint32 firstEntry = header.u16(4) ? header.u32(0) : 0;
    const bool isWhole = DiskWizardReader(bytes, catalog, progress).read(firstEntry);
    if (!isWhole && catalog.isEmpty())
        return {ImportOutcome::OtherFormat};
    return {isWhole ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
