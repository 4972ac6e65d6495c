#include "catalog/records/foldernumber.h"

#include "catalog/records/fieldcodes.h"
#include "core/files/checksum.h"
#include "platform/files/files.h"
#include "platform/volumes/volumes.h"

#include <QtEndian>

quint32 numberIn(const flexRecord &field)
{
    return field.field == fileNumberField    ? storedFileNumber(field.data)
        : field.field == ItemField::MoreText ? crc32withInitialCrc32(field.data)
                                             : 0;
}

// The file system gives the inode number of a deleted file or folder to a new one, so the exact creation date
// counts, too.
quint32 numberOnDisk(quint64 inode, qint64 birth)
{
    const std::array facts = {qToLittleEndian(inode), qToLittleEndian(quint64(birth))};
    return birth ? crc32withInitialCrc32({reinterpret_cast<const char *>(facts.data()), sizeof facts}) : 0;
}

// Other file systems, such as FAT and those of servers, may give out new numbers whenever they are mounted.
bool hasLastingInodes(const QString &path)
{
    static const QStringList fileSystems = {
        "ext2", "ext3", "ext4", "xfs", "btrfs", "f2fs", "zfs", "bcachefs", "ntfs3", "hfsplus", "apfs"};
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume && fileSystems.contains(volume->fileSystem);
}

std::array<quint32, 2> possibleNumbers(const platform::FileId &file)
{
    return {numberOnDisk(file.inode, file.birth), numberOnDisk(0, file.birth)};
}
