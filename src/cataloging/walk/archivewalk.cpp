/*
 * Lists the members of archives and walks through disk images as if they were folders, so that
 * their contents become items below the archive's own item. An entry passes through prepare() if
 * it is in an image, then into the builder, and then to caOpenArchiveFile(), which lists the
 * archive, walks the image or takes over the contents from the previous version. Walking an image
 * can lead back to these methods, so m_images is a stack with the current image on top. Archives
 * and images share one helper, started on first use.
 */
#include "cataloging/walk/archivewalk.h"

#include "cataloging/archives/archives.texts.h"
#include "cataloging/archives/memberitems.h"
#include "cataloging/update/archivekinds.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/walk/imagefolders.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"

ArchiveWalk::ArchiveWalk(const ScanSource &source, const PreviousVersion *previous, Progress &progress,
    CatalogBuilder &builder, WalkFolder walkFolder)
    : m_source(source)
    , m_previous(previous)
    , m_progress(progress)
    , m_builder(builder)
    , m_walkFolder(std::move(walkFolder))
{
}

crashGuardBlock &ArchiveWalk::helper()
{
    if (!m_helper)
        m_helper = crashGuardInit([this] { return m_progress.isCancelled(); });
    return *m_helper;
}

void ArchiveWalk::prepare(FoundEntry &entry, const FoundFolder &folder)
{
    if (m_images.back().folders.needsUnpacking(entry) && !bring(folder.pathOf(entry.name)))
        entry.isForReaders = false;
}

bool ArchiveWalk::bring(const QByteArray &path)
{
    OpenImage &image = m_images.back();
    // If an image has made the helper hang, it would do so again.
    if (!image.folders.wasTried(path) && image.unpacking.error != ArchiveOutcome::HelperFailed) {
        m_builder.waitForReaders();
        m_progress.setItemName(Text::UnpackingFromImage(), Progress::Shown::AtOnce);
        const ArchiveOutcome outcome = image.folders.unpackFrom(path, helper());
        // The first error is kept, but a failed helper replaces it, because the test above must
        // see that failure to stop further attempts in this image.
        if (!image.unpacking.error || outcome.error == ArchiveOutcome::HelperFailed)
            image.unpacking = outcome;
        m_progress.setItemName({});
    }
    return image.folders.isThere(path);
}

void ArchiveWalk::caOpenArchiveFile(const FoundEntry &entry, const FoundFolder &folder)
{
    if (!entry.isToBeListed())
        return keepOldContents(entry);
    const QByteArray path = folder.pathOf(entry.name);
    const QString shownPath = folder.listed
        ? m_images.back().shownPath + '/' + fileNameText(m_images.back().folders.memberPath(path))
        : fileNameText(path);
    if (isTooDeepInside(entry, shownPath))
        return keepOldContents(entry);
    if (folder.listed && !bring(path)) {
        report({ArchiveOutcome::Unreadable, "it could not be unpacked"}, nullptr, shownPath);
        return keepOldContents(entry);
    }
    if (m_source.settings.logMediaPaths)
        debugLogCFString(shownPath, archiveLogLabel(entry.archiveKind), 0);
    if (entry.archiveKind == ArchiveKind::DiskImage)
        catalogDiskImage(entry, folder, shownPath);
    else
        listArchive(entry, fileNameText(path), shownPath);
    m_progress.setItemName({});
}

// A small compressed image could contain a thousand others, each of which contains a thousand more.
bool ArchiveWalk::isTooDeepInside(const FoundEntry &entry, const QString &shownPath)
{
    // With three images open, a fourth can still be opened, but nothing inside that one, as
    // m_images.size() is then 4. The count of inner images starts again at 0 for each archive
    // outside of images. The 1000th inner image may be opened and the 1001st may not, while
    // archives of other kinds are still listed after that.
    constexpr size_t deepest = 4;
    constexpr quint32 mostInnerImages = 1000;
    m_innerImages = m_images.empty() ? 0 : m_innerImages + (entry.archiveKind == ArchiveKind::DiskImage);
    const bool isTooMany = entry.archiveKind == ArchiveKind::DiskImage && m_innerImages > mostInnerImages;
    if (m_images.size() < deepest && !isTooMany)
        return false;
    TavForceLog(formatText("Archive %@ was not opened: too many nested disk images", {shownPath}));
    ++m_unread;
    return true;
}

std::function<void()> ArchiveWalk::progressOf(const FoundEntry &entry, const MemberTree &tree)
{
    const QString prompt = Text::ReadingArchive() + QString::fromUtf8(entry.catalogName());
    m_progress.setItemName(prompt);
    // The callback refers to the tree, so it must not be called after the tree is gone. It adds
    // the tree's members because the builder doesn't have them yet.
    return [this, prompt, &tree] {
        m_progress.setItemName(prompt);
        m_progress.setDone(m_builder.count() + tree.count());
    };
}

void ArchiveWalk::report(const ArchiveOutcome &outcome, const MemberTree *tree, const QString &shownPath)
{
    // Canceling can cut the work short, so an error then says nothing about the archive.
    if (m_progress.isCancelled())
        return;
    const quint64 tooDeep = tree ? tree->tooDeep() : 0;
    if (outcome.error)
        TavForceLog(formatText("Archive %@ could not be read: %@", {shownPath, outcome.reason()}));
    if (tooDeep) {
        TavForceLog(formatText("Archive %@: members deeper than %i folders were left out: %i",
            {shownPath, MemberTree::deepest, tooDeep}));
    }
    // Adds 1 at most, even if there was an error and some members were too deep as well.
    m_unread += outcome.error || tooDeep;
}

// A damaged archive can still be a better copy of one that was damaged even more.
bool ArchiveWalk::knewMore(
    const FoundEntry &entry, const ArchiveOutcome &outcome, const MemberTree &tree) const
{
    // After an error, the old contents win if the error is a passing one or if the new list has no
    // more than they do. Without a previous archive, the test ends before it needs m_previous.
    return outcome.error && entry.previousArchive
        && (outcome.isPassing()
            || !m_previous->archives().hasMoreNow(
                entry.previousArchive, itemsOfMembers(tree, entry.archiveKind)));
}

void ArchiveWalk::listArchive(const FoundEntry &entry, const QString &path, const QString &shownPath)
{
    MemberTree tree;
    const ArchiveOutcome outcome = tree.list(helper(), path, entry.archiveKind, {}, progressOf(entry, tree));
    report(outcome, &tree, shownPath);
    if (knewMore(entry, outcome, tree))
        return keepOldContents(entry);
    // If nothing was found, the file stays an ordinary item, without the mark that would turn it
    // into a folder.
    if (tree.count() == 0 && (outcome.error == ArchiveOutcome::Unreadable || m_progress.isCancelled()))
        return;
    FoundMembers members = itemsOfMembers(tree, entry.archiveKind);
    if (entry.previousArchive)
        m_previous->archives().recogniseMembers(entry.previousArchive, members);
    const bool hasComment = entry.values.contains(ItemField::Comment);
    m_builder.markAsArchive({entry.record.id, quint32(entry.archiveKind), members.count, outcome.isPassing(),
        hasComment ? QByteArray() : outcome.comment.toUtf8()});
    addMembers(entry, std::move(members));
}

void ArchiveWalk::catalogDiskImage(
    const FoundEntry &entry, const FoundFolder &folder, const QString &shownPath)
{
    DiskImage image;
    const ArchiveOutcome outcome =
        image.open(helper(), fileNameText(folder.pathOf(entry.name)), progressOf(entry, image.tree()));
    if (knewMore(entry, outcome, image.tree())) {
        // Members that are too deep are not reported here, since the old contents are used instead
        // of this tree.
        report(outcome, nullptr, shownPath);
        return keepOldContents(entry);
    }
    ImageFolders folders(m_source, image);
    FoundFolder top;
    top.level = m_source.walker == ScanSource::Walker::Tree ? 1 : folder.level + 1;
    top.ignoresInvisibles = m_source.settings.ignoreInvisibles;
    if (entry.previousArchive)
        top.previous = entry.previousArchive;
    folders.examine(top, m_previous, [this] { return m_progress.isCancelled(); });

    // The stack refers to the local variable folders, so the element must be popped before this
    // method returns.
    m_images.push_back({folders, shownPath});
    m_walkFolder(top, entry.record.id);
    // Unless people cancel, the readers finish with the files of this image before image and
    // folders are destroyed on return.
    m_builder.waitForReaders();
    const ArchiveOutcome unpacking = m_images.back().unpacking;
    m_images.pop_back();
    report(outcome, &image.tree(), shownPath);
    if (unpacking.error && !outcome.error && !m_progress.isCancelled()) {
        TavForceLog(
            formatText("Archive %@: some files could not be unpacked, and have only name, size and dates: %@",
                {shownPath, unpacking.reason()}));
        m_unread += image.tree().tooDeep() == 0; // otherwise, it was already counted
    }
    const bool isStale = outcome.isPassing() || m_progress.isCancelled();
    m_builder.markAsArchive({entry.record.id, quint32(ArchiveKind::DiskImage), 0, isStale});
}

void ArchiveWalk::keepOldContents(const FoundEntry &entry)
{
    if (!entry.previousArchive)
        return;
    const ItemRecord &before = *m_previous->data().record(entry.previousArchive);
    // Kind and number of members come from the old record. The contents count as stale unless the
    // archive still has the same members.
    m_builder.markAsArchive(
        {entry.record.id, before.flags & ItemFlag::ContainerKind, before.type, !entry.hasSameMembers});
    addMembers(entry, m_previous->archives().recallMembers(entry.previousArchive));
}

// Adds all of them even after people have canceled, because it only takes a moment.
void ArchiveWalk::addMembers(const FoundEntry &entry, FoundMembers members)
{
    const FoundFolder nowhere;
    const quint32 before = m_builder.count();
    for (FoundEntry &member : members.entries) {
        // A member's parent is a position in this list, counted from 1, or 0 if the member is at
        // the top of the archive. If the builder had 500 items before, the first member gets ID
        // 501, and a parent of 3 becomes item 503. This works only because add() gives out IDs
        // without gaps and in the order of the list.
        const quint32 folder = member.record.parent;
        m_builder.add(member, nowhere, folder ? before + folder : entry.record.id);
    }
    m_progress.setDone(m_builder.count());
}
