/*
 * Turns what people added to copies into sorted sets of texts, so that a simple test for inclusion
 * shows whether one copy has everything that another has. The texts come from catalog entries and
 * albums, from the file manager, and from sidecars. To decide which duplicates stay, a group's
 * copies are ranked by disk and number of notes, and then each is compared with the notes of those
 * already kept. Albums, listed sidecars and disk checks are remembered by catalog, but the choice
 * only for the latest group.
 */
#include "inspector/commands/copynotes.h"

#include "catalog/hooks/albums.h"
#include "catalog/hooks/volumes.h"
#include "core/desktop/fileinfo.h"
#include "core/files/checksum.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/text/stringutils.h"
#include "search/matchers/rowmatcher.h"

#include <QDirIterator>
#include <QFileInfo>
#include <algorithm>

// Each note starts with a line break and its kind, so a tag "Rome" and a comment "Rome" stay
// different. For things in a folder, the path goes before the break, as in "day1/a.jpg\ntag Rome".
CopyNotes NotesInCatalogs::ofItem(const ItemReader &item)
{
    CopyNotes notes;
    if (const QString comment = item.text(ItemField::Comment); !comment.isEmpty())
        notes.insert("\ncomment " + comment);
    if (const quint32 label = item.record().flags & ItemFlag::Label)
        notes.insert("\nlabel " + QString::number(label));
    for (const QString &tag : componentLines(item.text(ItemField::FinderTags)))
        notes.insert("\ntag " + tag);
    const quint32 catalog = item.snapshot().block().mCatID;
    // A catalog without albums gets an entry as well, so it isn't asked again.
    if (!m_albums.contains(catalog))
        m_albums.insert(catalog, ask<Albums>()->albumsByItem(catalog));
    for (const QString &album : m_albums[catalog].values(item.id()))
        notes.insert("\nalbum " + album);
    return notes;
}

// Builds the path from the item upwards, so the ancestors must come nearest first. For c.jpg in b
// in the given folder, the result is "b/c.jpg". The folder's own name is left out, so that copies
// of a folder under other names can still have the same notes.
static QString pathBelow(quint32 folder, const ItemReader &item)
{
    QString path = item.nameOnDisk();
    for (const quint32 id : item.snapshot().ancestors(item.id())) {
        if (id == folder)
            break;
        path.prepend(ItemReader(item.snapshot(), id).nameOnDisk() + '/');
    }
    return path;
}

// Notes of the entry itself carry no path, while those of its contents do. Several entries add up
// to one set, in which equal notes appear once.
CopyNotes NotesInCatalogs::of(const std::vector<DuplicateMember> &entries)
{
    CopyNotes notes;
    for (const DuplicateMember &entry : entries) {
        const ItemReader top(entry.catalog, entry.item);
        notes.merge(ofItem(top));
        if (!top.record().isFolder())
            continue;
        for (const quint32 id : top.snapshot().descendants(entry.item)) {
            const ItemReader item(top.snapshot(), id);
            for (const QString &note : ofItem(item))
                notes.insert(pathBelow(entry.item, item) + note);
        }
    }
    return notes;
}

// The second argument is empty for the file or folder itself, and the path within the folder for
// its contents. This gives the same form as the notes from the catalogs.
static void addNotesOfFileManager(const QString &path, const QString &inside, CopyNotes *notes)
{
    if (const QString comment = feCopyFinderComment(path); !comment.isEmpty())
        notes->insert(inside + "\ncomment " + comment);
    for (const QString &tag : componentLines(feCopyItemTags(path, false)))
        notes->insert(inside + "\ntag " + tag);
}

CopyNotes notesOnDisk(const QString &path)
{
    CopyNotes notes;
    addNotesOfFileManager(path, {}, &notes);
    if (fePathIsFolder(path)) { // in a folder, sidecars are counted with the files
        const QDir::Filters all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (QDirIterator item(path, all, QDirIterator::Subdirectories); item.hasNext();) {
            // Cuts off the folder's path and the slash: for "/a/b", "/a/b/c.jpg" becomes "c.jpg".
            // The path must therefore come without a slash at its end.
            const QString inside = item.next().sliced(path.size() + 1);
            addNotesOfFileManager(item.filePath(), inside, &notes);
        }
        return notes;
    }
    for (const QString &sidecar : sidecarsThatFollow(path)) {
        if (sidecar == companionOfMac(path)) // its comment and tags are already among the notes
            continue;
        QByteArray checksum;
        const bool isRead = csGetCheckSum(sidecar, &checksum) == 0;
        // The sidecar's name is left out, so that copies with different names can match if
        // extension and contents are equal. A sidecar that can't be read is noted with its path
        // instead, which matches no sidecar elsewhere.
        notes.insert("\nsidecar " + QFileInfo(sidecar).suffix().toLower() + ' '
            + (isRead ? csMakeStringFromChecksum(checksum) : sidecar));
    }
    return notes;
}

// Sidecars as listed in the catalogs, since the disks may not be available.
class CopiesToKeep::ListedSidecars {
public:
    void addTo(CopyNotes *notes, const DuplicateMember &member)
    {
        auto catalog = m_catalogs.find(member.catalog);
        if (catalog == m_catalogs.end())
            catalog = m_catalogs.insert(member.catalog, sidecarsIn(member.catalog));
        if (catalog->isEmpty())
            return;
        const ItemReader item(member.catalog, member.item);
        const QString name = item.nameOnDisk().toLower();
        // Sidecars are named in two ways. For "photo.jpg", the full name finds "photo.jpg.xmp",
        // and the stem "photo" finds "photo.xmp".
        for (const QString &stem : {name, stemOf(name)}) {
            for (const QString &sidecar : catalog->values({item.record().parent, stem}))
                notes->insert(sidecar);
        }
    }

private:
    using Place = std::pair<quint32, QString>; // the folder, and the sidecar's name without its extension
    using Sidecars = QMultiHash<Place, QString>;

    // Cuts at the last dot, so "a.b.xmp" gives "a.b". Without a dot, the index is -1, and the
    // maximum makes this an empty stem.
    static QString stemOf(const QString &name) { return name.first(std::max(name.lastIndexOf('.'), 0ll)); }

    static Sidecars sidecarsIn(quint32 id)
    {
        Sidecars sidecars;
        CatalogContents contents;
        std::shared_ptr<const ChildrenIndex> unused;
        const CatalogRef catalog = CatalogList::singleton().find(id);
        // A catalog that can't be loaded yields an empty list, which addTo stores like any other,
        // so loading isn't tried again for each copy.
        if (!catalog || catalog->load(&contents, &unused) != Result::Ok)
            return sidecars;
        FindItem item(contents);
        for (quint64 i = 0; i < contents.data.count(); ++i) {
            const ItemRecord &record = *contents.data.recordAt(i);
            item.moveTo(record);
            if (record.isFolder() || !isSidecar(item.nameOnDisk()))
                continue;
            const QString name = ItemReader(id, record.id).nameOnDisk().toLower();
            // A "Photo.XMP" of 2048 bytes is filed under its folder and "photo", with the note
            // "\nsidecar .xmp 2048". The size stands in for the contents, which the disk would be
            // needed for. Notes on disk have a checksum here, so the two forms never match and
            // mustn't be compared.
            sidecars.insert({record.parent, stemOf(name)},
                "\nsidecar " + name.sliced(stemOf(name).size()) + ' ' + QString::number(record.size()));
        }
        return sidecars;
    }

    QHash<quint32, Sidecars> m_catalogs;
};

CopiesToKeep::CopiesToKeep()
    : m_sidecars(std::make_unique<ListedSidecars>())
{
}

CopiesToKeep::~CopiesToKeep() = default;

bool CopiesToKeep::contains(const VextalItemDuplicate &item)
{
    const DuplicateMember member = {item.itemID(), item.itemSubID()};
    // The group is unset at first, which differs from any number, so the first call makes a
    // choice, too. Going back to an earlier group means choosing again.
    if (m_group != item.groupNumber())
        choose(item);
    // A file that is a sidecar itself is always kept, even if the choice passed over it.
    return m_kept.contains(member)
        || (!item.itemIsFolder() && isSidecar(ItemReader(member.catalog, member.item).nameOnDisk().toUtf8()));
}

// The answer is remembered for the life of this object, so a disk that is connected later isn't
// noticed. A catalog whose disk isn't mounted counts as not being on an own disk.
bool CopiesToKeep::isOnOwnDisk(quint32 catalog)
{
    if (!m_ownDisks.contains(catalog)) {
        const QString disk = ask<Volumes>()->mountedPath(catalog);
        m_ownDisks[catalog] = !disk.isNull() && !canEjectVolume(disk);
    }
    return m_ownDisks[catalog];
}

void CopiesToKeep::choose(const VextalItemDuplicate &anyOfGroup)
{
    m_group = anyOfGroup.groupNumber();
    m_kept = {};
    std::vector<std::pair<DuplicateMember, CopyNotes>> copies;
    for (const DuplicateMember &member : anyOfGroup.group()) {
        const std::vector<DuplicateMember> entries = anyOfGroup.entriesOf(member);
        copies.emplace_back(member, m_notes.of(entries));
        if (!anyOfGroup.itemIsFolder())
            m_sidecars->addTo(&copies.back().second, member);
    }
    // Own disks come first, then more notes, and equal copies stay in the order of the group.
    // Copies with (other disk, 5 notes), (own disk, 0) and (own disk, 2) end up as (own, 2), (own,
    // 0), (other, 5).
    std::ranges::stable_sort(copies, std::greater(),
        [this](const auto &copy) { return std::pair(isOnOwnDisk(copy.first.catalog), copy.second.size()); });
    CopyNotes kept;
    for (const auto &[member, notes] : copies) {
        // The first copy is kept without a test, because an empty set is included in any other,
        // and a group without notes would otherwise keep nothing. Later copies stay only if they
        // add a note that none of those kept has. In the example above, the copy without notes
        // isn't kept.
        if (m_kept.empty() || !std::ranges::includes(kept, notes)) {
            m_kept.insert(member);
            kept.insert(notes.begin(), notes.end());
        }
    }
}
