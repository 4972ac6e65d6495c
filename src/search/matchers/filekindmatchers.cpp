/*
 * Turns a search row about a file's kind into a matcher. The kind in row.number picks the way to
 * recognize it: a test on the item record, a look at the name on disk, a mix of both for archives,
 * or a MediaKind. Each matcher first finds out whether the item is of the kind and then compares
 * the answer with the wanted flag, so one class serves both "is" and "is not". The flag comes from
 * row.comparison, where everything other than Is counts as "is not".
 */
#include "search/matchers/filematchers.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/archivekind.h"
#include "search/matchers/mediakind.h"

#include <algorithm>

namespace {
// Kinds that can be recognized from the item record.
bool isFolder(const ItemRecord &record)
{
    return record.isFolder();
}

bool isAlias(const ItemRecord &record)
{
    return record.flags & ItemFlag::Alias;
}

bool isInvisible(const ItemRecord &record)
{
    return record.flags & ItemFlag::Invisible;
}

// Both codes have to fit; a file with the right type but another creator is no audio track.
bool isAudioTrack(const ItemRecord &record)
{
    return !record.isFolder() && record.type == fileCode("auCD") && record.creator == fileCode("KVCD");
}

class RecordKindMatcher : public RecordMatcher {
public:
    using Test = bool (*)(const ItemRecord &record);
    RecordKindMatcher(Test test, bool wanted)
        : m_test(test)
        , m_wanted(wanted)
    {
    }
    // Comparing with m_wanted inverts the test for "is not": a false test and a false m_wanted
    // give a match.
    bool matchesRecord(const ItemRecord &record) const override { return m_test(record) == m_wanted; }

private:
    Test m_test;
    bool m_wanted;
};

// Finds archives whether or not their contents were cataloged. If they were, the archive's item is a folder.
class ArchiveMatcher : public RowMatcher {
public:
    ArchiveMatcher(quint32 kind, bool wanted)
        : m_kind(kind)
        , m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override { return isArchive(item) == m_wanted; }
    // A catalog itself doesn't count as an archive, so it fits just the negated condition.
    bool matchesCatalog(const CatalogContents &, const ItemRecord &) const override { return !m_wanted; }

private:
    bool isArchive(const FindItem &item) const
    {
        const ItemRecord &record = item.record();
        // A folder without either archive flag is ruled out before its name is looked at, so an
        // ordinary folder with an archive's name isn't found.
        if (record.isFolder() && !(record.flags & (ItemFlag::Archive | ItemFlag::ArchiveFile)))
            return false;
        const quint32 kinds = fileKinds(item.nameOnDisk());
        // If the name says archive, it decides alone: a search for Zip rejects another archive
        // kind here without asking the record. The record is consulted only when the name gives no
        // archive kind.
        return kinds & FileKind::Archive ? (kinds & m_kind) != 0 : isArchiveWithoutSuffix(record);
    }

    // Old Mac archives, which appear in the lists of other programs.
    bool isArchiveWithoutSuffix(const ItemRecord &record) const
    {
        const ArchiveKind kind = archiveKindOf(record);
        if (record.isFolder()) {
            // A cataloged archive needs the ArchiveFile flag here; Archive alone isn't enough.
            // Disk images are excluded, and a search for Zip also needs the record's kind to be
            // Zip.
            return record.flags & ItemFlag::ArchiveFile && kind != ArchiveKind::DiskImage
                && (m_kind == FileKind::Archive || kind == ArchiveKind::Zip);
        }
        // These codes prove an archive but not a zip, so a search for Zip fails here. An
        // application counts only together with the creator code.
        return m_kind == FileKind::Archive
            && (record.type == fileCode("SIT5") || record.type == fileCode("SITD")
                || (record.type == fileCode("APPL") && record.creator == fileCode("aust")));
    }

    quint32 m_kind; // FileKind
    bool m_wanted;
};

class MediaMatcher : public RowMatcher {
public:
    MediaMatcher(const MediaKind &kind, bool wanted)
        : m_kind(kind)
        , m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override { return m_kind.includes(item) == m_wanted; }

private:
    MediaKind m_kind;
    bool m_wanted;
};

// A document is whatever is neither a folder nor a movie, photo or song, so a file whose name
// gives no kind at all is one too.
class DocumentMatcher : public RowMatcher {
public:
    explicit DocumentMatcher(bool wanted)
        : m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override
    {
        constexpr quint32 media = FileKind::Movie | FileKind::Photo | FileKind::Song;
        return (!item.record().isFolder() && !(fileKinds(item.nameOnDisk()) & media)) == m_wanted;
    }

private:
    bool m_wanted;
};

class SuffixMatcher : public RowMatcher {
public:
    // Copies the views but not their characters, so the suffixes must outlive the matcher. String
    // literals do.
    SuffixMatcher(std::initializer_list<QByteArrayView> suffixes, bool wanted)
        : m_suffixes(suffixes)
        , m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override
    {
        const QByteArrayView name = item.nameOnDisk();
        return std::any_of(m_suffixes.begin(), m_suffixes.end(), [&](QByteArrayView suffix) {
            // The size check has to come first, because last() must not ask for more bytes than
            // the name has. The tail is as long as the suffix, so a find at position 0 means that
            // they agree in full: "a.txt" has the tail ".txt".
            return name.size() >= suffix.size() && findAscii(name.last(suffix.size()), suffix) == 0;
        }) == m_wanted;
    }

private:
    std::vector<QByteArrayView> m_suffixes;
    bool m_wanted;
};
}

RowMatcherRef makeFileKindMatcher(const findQueryRow &row, const FindSettings &)
{
    const bool wanted = row.comparison == FindChoice::Is;
    // These helpers add the wanted flag, so that each case below names just the kind.
    const auto record = [=](RecordKindMatcher::Test test) {
        return std::make_unique<RecordKindMatcher>(test, wanted);
    };
    const auto archive = [=](quint32 kind) { return std::make_unique<ArchiveMatcher>(kind, wanted); };
    const auto media = [=](const MediaKind &kind) { return std::make_unique<MediaMatcher>(kind, wanted); };
    const auto suffix = [=](std::initializer_list<QByteArrayView> suffixes) {
        return std::make_unique<SuffixMatcher>(suffixes, wanted);
    };
    switch (row.number) {
    case FindFileKind::Folder:
        return record(isFolder);
    case FindFileKind::AudioTrack:
        return record(isAudioTrack);
    case FindFileKind::Archive:
        return archive(FileKind::Archive);
    case FindFileKind::Zip:
        return archive(FileKind::Zip);
    case FindFileKind::Alias:
        return record(isAlias);
    case FindFileKind::Invisible:
        return record(isInvisible);
    case FindFileKind::Media:
        return media(MediaKind::all);
    case FindFileKind::Song:
        return media(MediaKind::songs);
    case FindFileKind::Photo:
        return media(MediaKind::photos);
    case FindFileKind::Raw:
        return media(MediaKind::rawPhotos);
    case FindFileKind::Movie:
        return media(MediaKind::movies);
    case FindFileKind::Document:
        return std::make_unique<DocumentMatcher>(wanted);
    case FindFileKind::Text:
        // Longer variants need entries of their own: the last four bytes of "a.rtfd" are "rtfd",
        // which isn't ".rtf".
        return suffix({".txt", ".text", ".rtf", ".rtfd", ".log", ".nfo", ".doc", ".docx"});
    case FindFileKind::Font:
        return suffix({".ttf", ".otf", ".ttc", ".dfont"});
    case FindFileKind::DiskImage:
        return suffix({".dmg", ".img", ".sparseimage", ".cdr", ".sparsebundle", ".iso"});
    case FindFileKind::Application:
        return suffix({".app"});
    case FindFileKind::Email:
        return suffix({".eml", ".emlx"});
    // An unknown kind gives no matcher, so callers have to expect null.
    default:
        return nullptr;
    }
}
