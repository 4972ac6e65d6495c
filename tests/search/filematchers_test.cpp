#include "findcatalogs.h"

#include "catalog/mediainfo.h"

#include <gtest/gtest.h>

namespace {
struct Case {
    findQueryRow row;
    QString found; // joined by blanks
};

void check(const FindCatalogs &catalogs, const std::vector<Case> &cases)
{
    for (const Case &test : cases) {
        EXPECT_EQ(catalogs.find(test.row).join(' ').toStdString(), test.found.toStdString())
            << "kind " << test.row.kind << ", comparison " << test.row.comparison << ", value "
            << test.row.value.toStdString() << ' ' << test.row.number;
    }
}
}

TEST(FileMatchers, TextsAndNumbersOfFiles)
{
    FindCatalogs catalogs;
    const quint32 red = 6 << ItemFlag::LabelShift;
    const QByteArray digest = QByteArray::fromHex("00112233445566778899aabbccddeeff");
    catalogs.add("Disk",
        {
            {"a.txt", 10, 0, {{ItemField::TextExcerpt, "Dear Anna"}, {ItemField::Checksum, digest}}},
            {"Data.txt", 20, ItemFlag::HasComment, {{ItemField::Comment, "from Anna"}}},
            {"anna", quint64(5) << 32, red, {{ItemField::TextExcerpt, "42"}}},
        });
    check(catalogs,
        {
            {textRow(FindKind::Name, FindText::Contains, "AT"), "Data.txt"},
            {textRow(FindKind::Name, FindText::BeginsWith, "a"), "a.txt anna"},
            {textRow(FindKind::Name, FindText::EndsWith, ".TXT"), "a.txt Data.txt"},
            {textRow(FindKind::Name, FindText::Is, "ANNA"), "anna"},
            {textRow(FindKind::Name, FindText::IsNot, "anna"), "a.txt Data.txt"},
            {textRow(FindKind::Name, FindText::DoesntContain, "t"), "anna"},
            {textRow(FindKind::Name, FindText::Regex, "^.a"), "Data.txt"},
            {textRow(FindKind::Name, 7, "a"), ""},
            {textRow(FindKind::Comment, FindText::Contains, "anna"), "Data.txt"},
            {textRow(FindKind::Comment, FindText::DoesntContain, "x"), "Data.txt"},
            {textRow(FindKind::Comment, FindText::HasComment, {}), "Data.txt"},
            {textRow(FindKind::Comment, FindText::HasNoComment, {}), "a.txt anna"},
            {textRow(FindKind::Content, FindContent::Contains, "anna"), "a.txt"},
            {textRow(FindKind::Content, FindContent::DoesntContain, "anna"), "anna"},
            {textRow(FindKind::Content, FindContent::Regex, "^\\d+$"), "anna"},
            {textRow(FindKind::Content, FindContent::HasContent, {}), "a.txt anna"},
            {numberRow(FindKind::Size, FindAmount::Same, 20), "Data.txt"},
            {numberRow(FindKind::Size, FindAmount::Less, 20), "a.txt"},
            {numberRow(FindKind::Size, FindAmount::More, 20), "anna"},
            {numberRow(FindKind::Label, FindChoice::Is, 6), "anna"},
            {numberRow(FindKind::Label, FindChoice::IsNot, 6), "a.txt Data.txt"},
            {textRow(FindKind::Checksum, 3, "00112233445566778899AABBCCDDEEFF"), "a.txt"},
            {textRow(FindKind::Checksum, 3, "0011"), ""},
        });
}

TEST(FileMatchers, KindsOfFiles)
{
    FindCatalogs catalogs;
    const auto media = [](quint16 type) {
        return QMap<quint32, QByteArray>{{ItemField::MediaInfo, tmMediaInfo{type}.encode()}};
    };
    const QString all = "Box.app Old.sit New.zip a.mp3 b.JPG c.nef d.mov e.rtf f.otf g.dmg h.EMLX i link "
                        "hidden scan track x.sit";
    catalogs.add("Disk",
        {
            {"Box.app/"},
            {"Old.sit/", 1, ItemFlag::Archive | 1},
            {"New.zip/", 1, ItemFlag::Archive | 4},
            {"a.mp3"},
            {"b.JPG"},
            {"c.nef"},
            {"d.mov"},
            {"e.rtf"},
            {"f.otf"},
            {"g.dmg"},
            {"h.EMLX"},
            {"i"},
            {"link", 1, ItemFlag::Alias},
            {"hidden", 1, ItemFlag::Invisible},
            {"scan", 1, 0, media(MediaType::Tiff)},
            {.path = "track", .type = fileCode("auCD"), .creator = fileCode("KVCD")},
            {.path = "x.sit", .type = fileCode("SIT5")},
        });
    const struct {
        qint64 kind;
        QString found;
    } kinds[] = {
        {FindFileKind::Folder, "Box.app Old.sit New.zip"},
        {FindFileKind::Media, "a.mp3 b.JPG c.nef d.mov scan"},
        {FindFileKind::Song, "a.mp3"},
        {FindFileKind::Photo, "b.JPG c.nef scan"},
        {FindFileKind::Raw, "c.nef"},
        {FindFileKind::Movie, "d.mov"},
        {FindFileKind::Document, "e.rtf f.otf g.dmg h.EMLX i link hidden scan track x.sit"},
        {FindFileKind::Text, "e.rtf"},
        {FindFileKind::Font, "f.otf"},
        {FindFileKind::AudioTrack, "track"},
        {FindFileKind::Archive, "Old.sit x.sit"},
        {FindFileKind::Zip, "New.zip"},
        {FindFileKind::DiskImage, "g.dmg"},
        {FindFileKind::Application, "Box.app"},
        {FindFileKind::Alias, "link"},
        {FindFileKind::Email, "h.EMLX"},
        {FindFileKind::Invisible, "hidden"},
    };
    for (const auto &[kind, found] : kinds) {
        const QStringList names = found.split(' ');
        QStringList others = all.split(' ');
        others.removeIf([&](const QString &name) { return names.contains(name); });
        check(catalogs,
            {
                {numberRow(FindKind::Kind, FindChoice::Is, kind), found},
                {numberRow(FindKind::Kind, FindChoice::IsNot, kind), others.join(' ')},
            });
    }
    check(catalogs, {{numberRow(FindKind::Kind, FindChoice::IsNot, 16), ""}});
}

TEST(FileMatchers, Dates)
{
    FindCatalogs catalogs;
    const QDateTime now = civilFromUnixTime(QDateTime::currentSecsSinceEpoch());
    const QDateTime sunday = civil(2021, 3, 7, 9, 30);
    const auto item = [](const QString &name, const QDateTime &created) {
        return FindableItem{.path = name, .created = created, .modified = civil(1999, 12, 31)};
    };
    catalogs.add("Disk",
        {item("none", {}), item("sunday", sunday), item("year", civil(2020, 3, 7, 23, 59)),
            item("month", civil(2021, 3, 8)), item("today", now), item("before", now.addDays(-4))});
    const auto row = [&](quint16 comparison) { return dateRow(FindKind::CreationDate, comparison, sunday); };
    const auto number = [](quint16 comparison, qint64 number) {
        return numberRow(FindKind::CreationDate, comparison, number);
    };
    check(catalogs,
        {
            {row(FindDate::Is), "sunday"},
            {row(FindDate::IsNot), "year month today before"},
            {row(FindDate::IsBefore), "year"},
            {row(FindDate::IsAfter), "month today before"},
            {row(FindDate::InMonthAndYear), "sunday month"},
            {number(FindDate::InRecentDays, 3), "today"},
            {number(FindDate::InRecentDays, 4), "today before"},
            {number(FindDate::TimeAfter, 23 * 60 + 58), "year"},
            {dateRow(FindKind::ModificationDate, FindDate::InYear, civil(1999, 1, 1)),
                "none sunday year month today before"},
        });
    // What depends on the day of the test is asked of the other items only.
    const auto knownOnly = [&](const findQueryRow &asked) {
        QStringList names = catalogs.find(asked);
        names.removeAll("today");
        names.removeAll("before");
        return names.join(' ').toStdString();
    };
    EXPECT_EQ(knownOnly(row(FindDate::AnyYear)), "sunday year");
    EXPECT_EQ(knownOnly(row(FindDate::InYear)), "sunday month");
    EXPECT_EQ(knownOnly(row(FindDate::InMonth)), "sunday year month");
    EXPECT_EQ(knownOnly(number(FindDate::OnWeekday, 0)), "sunday");
    EXPECT_EQ(knownOnly(number(FindDate::OnWeekday, 6)), "year");
    EXPECT_EQ(knownOnly(number(FindDate::TimeBefore, 9 * 60 + 31)), "sunday month");
}

TEST(FileMatchers, Folders)
{
    FindCatalogs catalogs;
    catalogs.add("Disk",
        {
            {"top"},
            {"Photos/"},
            {"Photos/2020/"},
            {"Photos/2020/beach"},
            {"Photos/2020/raw/"},
            {"Photos/2020/raw/dunes"},
            {"old photos/"},
            {"old photos/garden"},
        });
    const auto text = [](quint16 comparison, const QString &value) {
        return textRow(FindKind::Path, comparison, value);
    };
    const auto depth = [](quint16 comparison, qint64 number) {
        return numberRow(FindKind::Path, comparison, number);
    };
    check(catalogs,
        {
            {text(FindPath::Contains, "PHOTOS"), "Photos 2020 beach raw dunes old photos garden"},
            {text(FindPath::Contains, "20"), "2020 beach raw dunes"},
            {text(FindPath::DoesntContain, "20"), "top Photos 2020 old photos garden"},
            {text(FindPath::FolderIs, "Photos"), "Photos 2020"},
            {text(FindPath::FolderIs, "photos"), ""},
            {text(FindPath::FolderBeginsWith, "old"), "old photos garden"},
            {text(FindPath::FolderEndsWith, "hotos"), "Photos 2020 old photos garden"},
            {text(FindPath::Regex, "^\\d+$"), "2020 beach raw"},
            {depth(FindPath::DepthIs, 0), "Photos 2020 old photos garden"},
            {depth(FindPath::DepthIs, 1), "2020 beach raw"},
            {depth(FindPath::DepthIsLess, 1), "Photos 2020 old photos garden"},
            {depth(FindPath::DepthIsMore, 1), "raw dunes"},
        });
}
