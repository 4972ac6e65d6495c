#include "helper/archives/imagelister.h"

#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "helper/archives/archivetool.h"
#include "helper/archives/disclister.h"
#include "helper/archives/inputfile.h"
#include "helper/archives/rawimage.h"
#include "helper/archives/sparseimage.h"
#include "platform/system/childprocess.h"

#include <QTemporaryFile>
#include <filesystem>

// ImageVolume::format for discs that Glintwick reads itself. 7zz knows neither several sessions nor long
// names on ISO 9660 discs, not all kinds of UDF, and neither exFAT nor HFS without the "+".
static constexpr char readAsDisc[] = "disc";

namespace {
struct ImageFileSystem {
    QByteArray type; // its name in 7zz
    QByteArrayList inventions; // top-level folders that 7zz adds and a mounted volume doesn't show
    bool hasVolumeFolder = false; // 7zz puts everything into a folder with the volume's name
    bool hasLocalTimes = false;
};

const ImageFileSystem *imageFileSystem(const QByteArray &type)
{
    static const ImageFileSystem all[] = {
        {"Iso", {"[BOOT]"}},
        {"Udf"},
        {"HFS", {"[HFS+ Private Data]", ".HFS+ Private Directory Data\r"}, true},
        {"APFS"},
        {"FAT", {}, false, true},
        {"NTFS", {"[SYSTEM]"}},
        {"Ext", {"[SYS]"}},
    };
    const auto found = std::ranges::find(all, type, &ImageFileSystem::type);
    return found == std::end(all) ? nullptr : found;
}

ArchiveTool sevenZip(const QStringList &arguments, const QString &image)
{
    const bool hasOldName = !platform::findProgram("7zz").isNull(); // as in Debian 12
    return {hasOldName ? "7zz" : "7z", "7zip", arguments + QStringList{"-spd", "-y", "--", image}};
}

// Parses the output of "7zz l -slt". It has a paragraph of "Key = value" lines for each layer that 7zz has
// opened, a separator line, and a paragraph for each member of the innermost layer. That layer is a file
// system or a list of partitions.
class ImageListing {
public:
    explicit ImageListing(ArchiveReply &reply)
        : m_reply(reply)
    {
    }
    void take(QByteArrayView line);

    const ImageFileSystem *fileSystem = nullptr;
    QByteArray top;
    QByteArrayList partitions;

private:
    void takeValue(QByteArrayView key, QByteArrayView value);
    TMTime localTime(QByteArrayView text) const;
    void endMember();

    ArchiveReply &m_reply;
    QByteArray m_type;
    bool m_isAtMembers = false;
    ArchiveEntry m_entry;
    bool m_isLeftOut = false;
};

void ImageListing::take(QByteArrayView line)
{
    const qsizetype equals = line.indexOf(" = ");
    if (!m_isAtMembers && line == QByteArrayView("----------")) {
        m_isAtMembers = true;
        fileSystem = imageFileSystem(m_type);
    } else if (!m_isAtMembers && line.startsWith("Type = ")) {
        m_type = line.sliced(equals + 3).toByteArray();
    } else if (m_isAtMembers && equals > 0) {
        takeValue(line.first(equals), line.sliced(equals + 3));
    } else if (line.isEmpty() && !m_entry.path.isEmpty()) {
        endMember();
    }
}

TMTime ImageListing::localTime(QByteArrayView text) const
{
    const TMTime time = timeInListing(text);
    if (time == 0 || !fileSystem || fileSystem->hasLocalTimes)
        return time;
    return convDarwinTimeToTamblorTime(convTMTimeToNSDate(time).toSecsSinceEpoch());
}

void ImageListing::takeValue(QByteArrayView key, QByteArrayView value)
{
    const auto is = [&](QByteArrayView name) { return key == name; };
    if (is("Path"))
        m_entry.path = value.toByteArray();
    else if (is("Size"))
        m_entry.size = value.toULongLong();
    else if (is("Created"))
        m_entry.created = localTime(value);
    else if (is("Modified"))
        m_entry.modified = localTime(value);
    else if (is("Folder") && value.startsWith('+'))
        m_entry.type = ArchiveEntry::Folder;
    else if ((is("Mode") && value.startsWith('l')) || (is("Symbolic Link") && !value.isEmpty()))
        m_entry.type = ArchiveEntry::Link;
    else if (is("Mode") && !value.isEmpty() && QByteArrayView("bcps").contains(value.front()))
        m_isLeftOut = true; // devices, pipes and sockets
    else if (is("Alternate Stream") && value.startsWith('+'))
        m_isLeftOut = true;
    else if (is("File System") && value.startsWith("EFI"))
        m_isLeftOut = true; // the first partition on many disks; it has no files of people's own
}

void ImageListing::endMember()
{
    ArchiveEntry entry = std::exchange(m_entry, {});
    m_reply.getsOn();
    if (std::exchange(m_isLeftOut, false))
        return;
    if (!fileSystem) {
        static const QByteArrayList partitioned = {"MBR", "GPT", "APM", "Dmg"};
        if (partitioned.contains(m_type) && !entry.path.endsWith(".free"))
            partitions << entry.path;
        return;
    }
    const auto firstName = [&] { return entry.path.left((entry.path + '/').indexOf('/')); };
    if (fileSystem->hasVolumeFolder) {
        if (top.isEmpty())
            top = firstName() + '/';
        if (!entry.path.startsWith(top))
            return;
        entry.path.remove(0, top.size());
    }
    if (!fileSystem->inventions.contains(firstName()))
        m_reply.add(std::move(entry));
}

ArchiveOutcome unpackPartition(
    const QString &image, const QByteArray &name, const QString &target, ArchiveReply &reply)
{
    RawImage raw(target, reply);
    quint64 size = 0;
    bool hasRoom = true;
    const ArchiveTool tool = sevenZip({"x", "-so", "-i!" + QString::fromUtf8(name)}, image);
    tool.run([&](QByteArrayView bytes) {
        hasRoom = raw.write(size, bytes);
        size += quint64(bytes.size());
        return hasRoom;
    });
    return {hasRoom && raw.finish(size) ? ArchiveOutcome::None : ArchiveOutcome::NoRoom};
}

// `tries` is the number of partitions that may still be tried, because a partition can have partitions, too.
ArchiveOutcome listVolume(const QString &image, const QString &workFolder, int &tries, ArchiveReply &reply)
{
    if (ArchiveOutcome outcome = listDisc(image, reply); outcome.error != ArchiveOutcome::UnknownFormat) {
        outcome.volume = {image, readAsDisc};
        return outcome;
    }
    ImageListing listing(reply);
    const ArchiveTool tool = sevenZip({"l", "-slt"}, image);
    const std::optional<int> exitCode = tool.runByLines([&](QByteArrayView line) { listing.take(line); });
    if (!exitCode)
        return tool.missing();
    listing.take({});
    if (listing.fileSystem)
        return {*exitCode ? ArchiveOutcome::Damaged : ArchiveOutcome::None, {}, {}, {image, {}, listing.top}};
    for (const QByteArray &name : listing.partitions) {
        if (tries == 0)
            break;
        const QString partition = workFolder + "/partition" + QString::number(tries--);
        ArchiveOutcome outcome = unpackPartition(image, name, partition, reply);
        if (!outcome.error)
            outcome = listVolume(partition, workFolder, tries, reply);
        if (outcome.error != ArchiveOutcome::UnknownFormat)
            return outcome;
        feDeleteFileAtPath(partition).ignore("it is deleted with the work folder at the latest");
    }
    return {ArchiveOutcome::UnknownFormat, "no file system was found in it"};
}

// The image determines the permissions of unpacked files, and something that is named like a file may be
// something else.
void makeUnpackedSafe(const QString &folder)
{
    namespace fs = std::filesystem;
    std::error_code error, ignored;
    std::vector<fs::path> strange;
    fs::recursive_directory_iterator item(fileSystemPath(folder).constData(), error);
    for (; !error && item != fs::recursive_directory_iterator(); item.increment(error)) {
        const fs::file_status status = item->symlink_status(ignored);
        if (fs::is_directory(status))
            fs::permissions(item->path(), fs::perms::owner_all, ignored);
        else if (fs::is_regular_file(status))
            fs::permissions(item->path(),
                fs::perms::owner_read | fs::perms::group_read | fs::perms::others_read, ignored);
        else
            strange.push_back(item->path());
    }
    for (const fs::path &path : strange)
        fs::remove(path, ignored);
}
}

ArchiveOutcome listDiskImage(const QString &path, const QString &workFolder, ArchiveReply &reply)
{
    const bool isBundle = fePathIsFolder(path);
    InputFile file(isBundle ? path + "/token" : path);
    const QByteArray magic = file.read(0, 8);
    if (magic == "encrcdsa")
        return {ArchiveOutcome::Encrypted};
    const bool isSparse = isBundle || magic.startsWith("sprs");
    const QString image = isSparse ? workFolder + "/disk" : path;
    if (isSparse) {
        const ArchiveOutcome laid =
            isBundle ? layOutSparseBundle(path, image, reply) : layOutSparseImage(file, image, reply);
        if (laid.error)
            return laid;
    }
    int tries = 16;
    return listVolume(image, workFolder, tries, reply);
}

static ArchiveOutcome unpackBySevenZip(const QString &volume, const ArchiveOrder &order, ArchiveReply &reply)
{
    QTemporaryFile list(order.folder + "/.members");
    QByteArray names;
    for (const QByteArray &member : order.members) {
        if (QByteArrayView(member).isValidUtf8() && !member.contains('\r')) // would break the list of names
            names += '"' + member + "\"\n";
    }
    if (names.isEmpty()) // an empty list would mean all members
        return {};
    if (!list.open() || list.write(names) != names.size() || !list.flush())
        return {ArchiveOutcome::NoRoom};
    // 7zz makes no links and overwrites nothing. Its progress messages show that it is still working.
    ArchiveTool tool =
        sevenZip({"x", "-snl-", "-sns-", "-aos", "-bsp1", "-scsUTF-8", "-i@" + list.fileName()}, volume);
    tool.folder = order.folder;
    tool.livesInUtc = false;
    bool hasRoom = true;
    const std::optional<int> exitCode = tool.run([&](QByteArrayView) {
        reply.getsOn();
        return hasRoom = hasRoomFor(0, order.folder);
    });
    if (!exitCode)
        return tool.missing();
    return {!hasRoom ? ArchiveOutcome::NoRoom : *exitCode ? ArchiveOutcome::Damaged : ArchiveOutcome::None};
}

ArchiveOutcome unpackImageMembers(const QString &volume, const ArchiveOrder &order, ArchiveReply &reply)
{
    const ArchiveOutcome outcome = order.format == readAsDisc ? unpackDiscMembers(volume, order, reply)
                                                              : unpackBySevenZip(volume, order, reply);
    makeUnpackedSafe(order.folder);
    return outcome;
}
