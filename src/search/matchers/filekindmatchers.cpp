#include "search/matchers/filematchers.h"

#include "catalog/media/filekinds.h"
#include "catalog/media/mediainfo.h"
#include "core/text/strings.h"

#include <algorithm>

namespace {
// Kinds that the item record tells.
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

bool isAudioTrack(const ItemRecord &record)
{
    return !record.isFolder() && record.type == fileCode("auCD") && record.creator == fileCode("KVCD");
}

// An archive whose contents were catalogued is a folder.
bool isOpenedArchive(const ItemRecord &record, std::initializer_list<quint32> kinds)
{
    const quint32 kind = record.flags & ItemFlag::ContainerKind;
    return record.isFolder() && record.flags & ItemFlag::Archive
        && std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

bool isArchive(const ItemRecord &record)
{
    if (record.isFolder())
        return isOpenedArchive(record, {1, 11});
    return record.type == fileCode("SIT5") || record.type == fileCode("SITD")
        || (record.type == fileCode("APPL") && record.creator == fileCode("aust"));
}

bool isZip(const ItemRecord &record)
{
    return isOpenedArchive(record, {4});
}

// Kinds that the name tells; of media also what was read from the file.
struct MediaTest {
    quint32 suffixes; // FileKind
    bool (*isType)(const tmMediaInfo &info);
};

constexpr quint32 mediaSuffixes = FileKind::Movie | FileKind::Photo | FileKind::Song;

bool isMediaType(const tmMediaInfo &info)
{
    return miIsVideoMediaInfo(info) || miIsAudioMediaInfo(info) || miIsPhotoMediaInfo(info);
}

class RecordKindMatcher : public RecordMatcher {
public:
    using Test = bool (*)(const ItemRecord &record);
    RecordKindMatcher(Test test, bool wanted)
        : m_test(test)
        , m_wanted(wanted)
    {
    }
    bool matchesRecord(const ItemRecord &record) const override { return m_test(record) == m_wanted; }

private:
    Test m_test;
    bool m_wanted;
};

quint32 kindsOfName(const FindItem &item)
{
    const QByteArrayView name = item.field(ItemField::Name);
    return fileKinds(QString::fromUtf8(name)); // suffixes are ASCII, whatever stands before them
}

class MediaMatcher : public RowMatcher {
public:
    MediaMatcher(const MediaTest &test, bool wanted)
        : m_test(test)
        , m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override
    {
        return (m_test.isType(item.mediaInfo()) || kindsOfName(item) & m_test.suffixes) == m_wanted;
    }

private:
    MediaTest m_test;
    bool m_wanted;
};

class DocumentMatcher : public RowMatcher {
public:
    explicit DocumentMatcher(bool wanted)
        : m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override
    {
        return (!item.record().isFolder() && !(kindsOfName(item) & mediaSuffixes)) == m_wanted;
    }

private:
    bool m_wanted;
};

class SuffixMatcher : public RowMatcher {
public:
    SuffixMatcher(std::initializer_list<QByteArrayView> suffixes, bool wanted)
        : m_suffixes(suffixes)
        , m_wanted(wanted)
    {
    }
    bool matches(const FindItem &item) const override
    {
        const QByteArrayView name = item.field(ItemField::Name);
        return std::any_of(m_suffixes.begin(), m_suffixes.end(), [&](QByteArrayView suffix) {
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
    const auto record = [=](RecordKindMatcher::Test test) {
        return std::make_unique<RecordKindMatcher>(test, wanted);
    };
    const auto media = [=](quint32 suffixes, bool (*isType)(const tmMediaInfo &)) {
        return std::make_unique<MediaMatcher>(MediaTest{suffixes, isType}, wanted);
    };
    const auto suffix = [=](std::initializer_list<QByteArrayView> suffixes) {
        return std::make_unique<SuffixMatcher>(suffixes, wanted);
    };
    switch (row.number) {
    case FindFileKind::Folder:
        return record(isFolder);
    case FindFileKind::AudioTrack:
        return record(isAudioTrack);
    case FindFileKind::Archive:
        return record(isArchive);
    case FindFileKind::Zip:
        return record(isZip);
    case FindFileKind::Alias:
        return record(isAlias);
    case FindFileKind::Invisible:
        return record(isInvisible);
    case FindFileKind::Media:
        return media(mediaSuffixes, isMediaType);
    case FindFileKind::Song:
        return media(FileKind::Song, miIsAudioMediaInfo);
    case FindFileKind::Photo:
        return media(FileKind::Photo, miIsPhotoMediaInfo);
    case FindFileKind::Raw:
        return media(FileKind::CameraRaw, miIsRAWMediaInfo);
    case FindFileKind::Movie:
        return media(FileKind::Movie, miIsVideoMediaInfo);
    case FindFileKind::Document:
        return std::make_unique<DocumentMatcher>(wanted);
    case FindFileKind::Text:
        return suffix({".txt", ".text", ".rtf", ".rtfd", ".log", ".nfo", ".doc", ".docx"});
    case FindFileKind::Font:
        return suffix({".ttf", ".otf", ".ttc", ".dfont"});
    case FindFileKind::DiskImage:
        return suffix({".dmg", ".img", ".sparseimage", ".cdr", ".sparsebundle", ".iso"});
    case FindFileKind::Application:
        return suffix({".app"});
    case FindFileKind::Email:
        return suffix({".eml", ".emlx"});
    default:
        return nullptr;
    }
}
