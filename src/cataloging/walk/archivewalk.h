#pragma once

#include "cataloging/walk/catalogbuilder.h"
#include "metadata/client/helperclient.h"

class ImageFolders;
class MemberTree;
class PreviousVersion;

// Catalogs the contents of archives and disk images.
//
// An update opens only archives that have changed, and loses nothing: the old contents stay if an archive
// can't be read completely now, unless it has more than before. They also stay if people no longer want to
// catalog this kind of archive but have labeled, commented or renamed something in it.
class ArchiveWalk {
public:
    using WalkFolder = std::function<void(FoundFolder &folder, quint32 item)>; // for an examined one

    ArchiveWalk(const ScanSource &source, const PreviousVersion *previous, Progress &progress,
        CatalogBuilder &builder, WalkFolder walkFolder);

    // Call this before adding an entry of a disk image. Unpacks it for the readers, or tells them to skip it.
    void prepare(FoundEntry &entry, const FoundFolder &folder);
    // Call this after adding any entry. Adds the entry's contents if it is an archive.
    void caOpenArchiveFile(const FoundEntry &entry, const FoundFolder &folder);

    quint64 unread() const { return m_unread; } // counts archives read only in part; the log names each one

private:
    struct OpenImage {
        ImageFolders &folders;
        QString shownPath;
        ArchiveOutcome unpacking; // its first error
    };

    void listArchive(const FoundEntry &entry, const QString &path, const QString &shownPath);
    void catalogDiskImage(const FoundEntry &entry, const FoundFolder &folder, const QString &shownPath);
    bool isTooDeepInside(const FoundEntry &entry, const QString &shownPath);
    bool bring(const QByteArray &path);
    std::function<void()> progressOf(const FoundEntry &entry, const MemberTree &tree);
    void report(const ArchiveOutcome &outcome, const MemberTree *tree, const QString &shownPath);
    bool knewMore(const FoundEntry &entry, const ArchiveOutcome &outcome, const MemberTree &tree) const;
    void keepOldContents(const FoundEntry &entry);
    void addMembers(const FoundEntry &entry, FoundMembers members);
    crashGuardBlock &helper();

    const ScanSource &m_source;
    const PreviousVersion *const m_previous;
    Progress &m_progress;
    CatalogBuilder &m_builder;
    const WalkFolder m_walkFolder;
    CrashGuard m_helper; // started for the first archive
    std::deque<OpenImage> m_images; // the images that the walk is in now; the innermost is last
    quint32 m_innerImages = 0; // how many images were opened in the outermost one
    quint64 m_unread = 0;
};
