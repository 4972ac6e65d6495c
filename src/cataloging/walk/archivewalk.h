#pragma once

#include "cataloging/walk/catalogbuilder.h"
#include "metadata/client/helperclient.h"

class ImageFolders;
class MemberTree;
class PreviousVersion;

// The part of a walk that goes into archives and disk images.
//
// An update opens only those that have changed, and loses nothing: what one held stays when it cannot be read
// now, and also when its kind is no longer wanted but people have written something about a member.
class ArchiveWalk {
public:
    using WalkFolder = std::function<void(FoundFolder &folder, quint32 item)>; // one that is examined already

    ArchiveWalk(const ScanSource &source, const PreviousVersion *previous, Progress &progress,
        CatalogBuilder &builder, WalkFolder walkFolder);

    // Before an entry of a disk image is added: unpacks it for the readers, or else keeps them from it.
    void prepare(FoundEntry &entry, const FoundFolder &folder);
    // After any entry was added: adds what it holds.
    void caOpenArchiveFile(const FoundEntry &entry, const FoundFolder &folder);

    quint64 unread() const { return m_unread; } // wholly or in part; the log names each

private:
    struct OpenImage {
        ImageFolders &folders;
        QString shownPath;
        ArchiveOutcome unpacking; // its first failure
    };

    void listArchive(const FoundEntry &entry, const QString &path, const QString &shownPath);
    void catalogDiskImage(const FoundEntry &entry, const FoundFolder &folder, const QString &shownPath);
    bool isTooDeepInside(const FoundEntry &entry, const QString &shownPath);
    bool bring(const QByteArray &path);
    std::function<void()> progressOf(const FoundEntry &entry, const MemberTree &tree);
    void report(const ArchiveOutcome &outcome, const MemberTree *tree, const QString &shownPath);
    void keepOldContents(const FoundEntry &entry);
    void addMembers(const FoundEntry &entry, FoundMembers members);
    crashGuardBlock &helper();

    const ScanSource &m_source;
    const PreviousVersion *const m_previous;
    Progress &m_progress;
    CatalogBuilder &m_builder;
    const WalkFolder m_walkFolder;
    CrashGuard m_helper; // started for the first archive
    std::deque<OpenImage> m_images; // that the walk is in, the innermost last
    quint32 m_innerImages = 0; // that were opened in the outermost
    quint64 m_unread = 0;
};
