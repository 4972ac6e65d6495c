#include "cataloging/walk/imagefolders.h"

#include "cataloging/walk/examinefolder.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readers.h"
#include "metadata/readers/readertable.h"

ImageFolders::ImageFolders(const ScanSource &source, const DiskImage &image)
    : m_source(source)
    , m_image(image)
    , m_top(image.topIn(m_folder))
{
}

QByteArray ImageFolders::memberPath(const QByteArray &path) const
{
    return path.mid(m_top.size() + 1);
}

quint32 ImageFolders::numberOf(const QByteArray &path) const
{
    return m_image.find(memberPath(path)).value_or(0);
}

bool ImageFolders::holds(const QByteArray &path) const
{
    return numberOf(path) != 0;
}

quint64 ImageFolders::sizeOfFolder(const QByteArray &path) const
{
    return m_image.sizeOf(m_image.withAllInIt(numberOf(path)));
}

platform::FolderListing ImageFolders::listingOf(quint32 folder) const
{
    using Entry = platform::FolderEntry;
    const auto unixTime = [](TMTime time) { return time ? unixTimeFromCivil(convTMTimeToNSDate(time)) : 0; };
    platform::FolderListing listing;
    for (const quint32 number : m_image.children(folder)) {
        const MemberTree::Member &member = m_image.tree()[number];
        Entry &entry = listing.entries.emplace_back();
        entry.name = member.name();
        entry.kind = member.type == ArchiveEntry::Folder ? Entry::Folder
            : member.type == ArchiveEntry::Link          ? Entry::Link
                                                         : Entry::File;
        entry.size = entry.kind == Entry::Folder ? 0 : member.size;
        entry.birth = unixTime(member.created);
        entry.modified = unixTime(member.modified);
    }
    return listing;
}

void ImageFolders::examine(
    FoundFolder &top, const PreviousVersion *previous, const std::function<bool()> &givesUp)
{
    top.path = m_top;
    top.listed = this;
    examineFrom(top, previous, givesUp);
}

// The recursion is as deep as the MemberTree, which has a limit.
void ImageFolders::examineFrom(
    FoundFolder &folder, const PreviousVersion *previous, const std::function<bool()> &givesUp)
{
    if (givesUp())
        return;
    platform::FolderListing listing = listingOf(numberOf(folder.path));
    examineListing(m_source, previous, folder, listing, false);
    const Sidecars sidecars = sidecarsIn(folder);
    const bool goesDownAtOnce = m_source.walker == ScanSource::Walker::Tree;
    for (const FoundEntry &entry : folder.entries) {
        noteWant(entry, folder, sidecars);
        if (entry.contents && goesDownAtOnce)
            examineFrom(*entry.contents, previous, givesUp);
    }
    for (const FoundEntry &entry : folder.entries) {
        if (entry.contents && !goesDownAtOnce)
            examineFrom(*entry.contents, previous, givesUp);
    }
}

ImageFolders::Sidecars ImageFolders::sidecarsIn(const FoundFolder &folder) const
{
    Sidecars sidecars;
    for (const quint32 number : m_image.children(numberOf(folder.path))) {
        if (const QByteArrayView name = m_image.tree()[number].name();
            isSidecarName(name) || name.startsWith("._"))
            sidecars.insert(name.toByteArray().toLower(), number);
    }
    return sidecars;
}

bool ImageFolders::needsUnpacking(const FoundEntry &entry) const
{
    if (!entry.isForReaders)
        return false;
    const QString name = fileNameText(entry.name.toByteArray());
    if (entry.record.isFolder())
        return entry.wantsIcon || !readersOfFile(name, entry.record, m_source.settings).empty();
    return m_source.settings.fileCheck
        || (readersMayTake(entry.name, entry.record, m_source.settings)
            && !m_source.database.dbSettingsIgnoreMetadataFileName(name));
}

void ImageFolders::noteWant(const FoundEntry &entry, const FoundFolder &folder, const Sidecars &sidecars)
{
    if (!needsUnpacking(entry) && !entry.isToBeListed())
        return;
    const quint32 number = numberOf(folder.pathOf(entry.name));
    Want want{m_image.withAllInIt(number)};
    if (!sidecars.isEmpty()) {
        const QByteArray name = entry.name.toByteArray().toLower();
        QByteArrayList names = sidecarNames(name, entry.record, m_source.settings);
        names << "._" + name;
        for (const QByteArray &sidecar : names)
            std::ranges::copy(sidecars.values(sidecar), std::back_inserter(want.members));
    }
    m_wantOfMember.insert(number, m_wants.size());
    m_wants.push_back(std::move(want));
}

bool ImageFolders::wasTried(const QByteArray &path) const
{
    const size_t want = m_wantOfMember.value(numberOf(path), m_wants.size());
    return want == m_wants.size() || (want >= m_firstUnpacked && want < m_endOfUnpacked);
}

bool ImageFolders::isThere(const QByteArray &path) const
{
    return holds(path) && m_image.isUnpacked(numberOf(path), m_folder);
}

ArchiveOutcome ImageFolders::unpackFrom(const QByteArray &path, crashGuardBlock &helper)
{
    constexpr quint64 mostBytes = quint64(1) << 30;
    constexpr size_t mostMembers = 4096; // the tool compares every name with every name in a folder
    m_folder.clear();
    m_firstUnpacked = m_wantOfMember.value(numberOf(path));
    // If a file is needed a second time, only that file is unpacked. This happens because the list walker
    // opens archives after all other files in their folder.
    const bool isAlone = m_wants[m_firstUnpacked].wasTried;
    std::vector<quint32> members;
    quint64 bytes = 0;
    for (m_endOfUnpacked = m_firstUnpacked; m_endOfUnpacked < m_wants.size(); ++m_endOfUnpacked) {
        Want &want = m_wants[m_endOfUnpacked];
        bytes += m_image.sizeOf(want.members);
        const bool fits = !isAlone && bytes <= mostBytes && members.size() < mostMembers
            && hasRoomFor(bytes, m_folder.path());
        if (!members.empty() && !fits)
            break;
        want.wasTried = true;
        members.insert(members.end(), want.members.begin(), want.members.end());
    }
    const ArchiveOutcome outcome = m_image.unpack(helper, members, m_folder);
    if (outcome.isPassing() && outcome.error != ArchiveOutcome::NoRoom) // don't keep half a package
        m_folder.clear();
    return outcome;
}
