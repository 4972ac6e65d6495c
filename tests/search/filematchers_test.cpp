/*
 * Checks searches by name, comment, content, size, label, checksum, kind, date and folder against
 * small catalogs made for each test. Each case pairs a query row with the names it must find, in
 * catalog order and separated by spaces. Where checkEveryComparison is used, a comparison that the
 * query vocabulary names but no case covers makes the test fail, so a new comparison needs a new
 * case here. Searches relative to today go through matchesAt with a fixed time.
 */
#include "findcatalogs.h"

#include "catalog/media/mediainfo.h"

#include <gtest/gtest.h>

TEST(FileMatchers, TextsAndNumbersOfFiles)
{
    FindCatalogs catalogs;
    // The label is stored in the item's flags, shifted up by LabelShift, while queries give the
    // plain number 6.
    const quint32 red = 6 << ItemFlag::LabelShift;
    const QByteArray digest = QByteArray::fromHex("00112233445566778899aabbccddeeff");
    // The size of "anna" has its low 32 bits all zero. Cut to 32 bits it would be 0, and the file
    // would be found as smaller than 20 instead of larger.
    catalogs.add("Disk",
        {
            {"a.txt", 10, 0, {{ItemField::TextExcerpt, "Dear Anna"}, {ItemField::Checksum, digest}}},
            {"Data.txt", 20, ItemFlag::HasComment, {{ItemField::Comment, "from Anna"}}},
            {"anna", quint64(5) << 32, red, {{ItemField::TextExcerpt, "42"}}},
        });
    // Text is compared without regard to case. Files without a comment match the negative comment
    // conditions, so IsNot finds "a.txt" and "anna", but files without a text excerpt don't match
    // the negative content condition, so "Data.txt" is missing there. The unknown name comparison
    // 7 finds nothing. A checksum may be typed in capitals but must be complete: "0011" doesn't
    // match although the digest begins with it.
    catalogs.checkEveryComparison({
        {textRow(FindKind::Name, FindText::Contains, "AT"), "Data.txt"},
        {textRow(FindKind::Name, FindText::BeginsWith, "a"), "a.txt anna"},
        {textRow(FindKind::Name, FindText::EndsWith, ".TXT"), "a.txt Data.txt"},
        {textRow(FindKind::Name, FindText::Is, "ANNA"), "anna"},
        {textRow(FindKind::Name, FindText::IsNot, "anna"), "a.txt Data.txt"},
        {textRow(FindKind::Name, FindText::DoesntContain, "t"), "anna"},
        {textRow(FindKind::Name, FindText::Regex, "^.a"), "Data.txt"},
        {textRow(FindKind::Name, 7, "a"), ""},
        {textRow(FindKind::Comment, FindText::Contains, "anna"), "Data.txt"},
        {textRow(FindKind::Comment, FindText::BeginsWith, "from"), "Data.txt"},
        {textRow(FindKind::Comment, FindText::EndsWith, "anna"), "Data.txt"},
        {textRow(FindKind::Comment, FindText::Is, "FROM ANNA"), "Data.txt"},
        {textRow(FindKind::Comment, FindText::IsNot, "from anna"), "a.txt anna"},
        {textRow(FindKind::Comment, FindText::Regex, "m a"), "Data.txt"},
        {textRow(FindKind::Comment, FindText::DoesntContain, "x"), "a.txt Data.txt anna"},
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
    // Gives an item media information, so that its kind can be recognized without a file
    // extension.
    const auto media = [](quint16 type) {
        return QMap<quint32, QByteArray>{{ItemField::MediaInfo, tmMediaInfo{type}.encode()}};
    };
    // Must list the names of all items below in the same order, because the expected results of
    // IsNot are derived from it. The names may not contain spaces, as the list is split at them.
    const QString all = "Box.app Old.sit New.zip sub Old a.mp3 b.JPG c.nef d.mov e.rtf f.otf g.dmg h.EMLX i "
                        "link hidden scan track x.sit j.ZIP k.tar.gz l.7z m.dpx n.kdc o.3gp zip Grandma";
    // Several items test one source of the kind each. "scan" is a photo only by its media
    // information, "track" an audio track only by its type and creator codes, and "Grandma" a
    // photo only by its name on disk, "p.jpg". "zip" has no extension and is a mere document.
    // "sub" has the same flags as "New.zip" but lies inside it, so it counts as a folder and not
    // as an archive.
    catalogs.add("Disk",
        {
            {"Box.app/"},
            {"Old.sit/", 1, ItemFlag::Archive | 1},
            {"New.zip/", 1, ItemFlag::Archive | 4},
            {"New.zip/sub/", 1, ItemFlag::Archive | 4},
            {"Old/", 1, ItemFlag::Archive | ItemFlag::ArchiveFile | 1},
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
            {"j.ZIP"},
            {"k.tar.gz"},
            {"l.7z"},
            {"m.dpx"},
            {"n.kdc"},
            {"o.3gp"},
            {"zip"},
            {"Grandma", 1, ItemFlag::RenamedInCatalog, {{ItemField::NameOnDisk, "p.jpg"}}},
        });
    // Kinds overlap, so a file may be listed several times: "n.kdc" is media, photo, raw and
    // document at once.
    const struct {
        qint64 kind;
        QString found;
    } kinds[] = {
        {FindFileKind::Folder, "Box.app Old.sit New.zip sub Old"},
        {FindFileKind::Media, "a.mp3 b.JPG c.nef d.mov scan m.dpx n.kdc o.3gp Grandma"},
        {FindFileKind::Song, "a.mp3"},
        {FindFileKind::Photo, "b.JPG c.nef scan m.dpx n.kdc Grandma"},
        {FindFileKind::Raw, "c.nef n.kdc"},
        {FindFileKind::Movie, "d.mov o.3gp"},
        {FindFileKind::Document,
            "e.rtf f.otf g.dmg h.EMLX i link hidden scan track x.sit j.ZIP k.tar.gz l.7z m.dpx n.kdc zip"},
        {FindFileKind::Text, "e.rtf"},
        {FindFileKind::Font, "f.otf"},
        {FindFileKind::AudioTrack, "track"},
        {FindFileKind::Archive, "Old.sit New.zip Old x.sit j.ZIP k.tar.gz l.7z"},
        {FindFileKind::Zip, "New.zip j.ZIP"},
        {FindFileKind::DiskImage, "g.dmg"},
        {FindFileKind::Application, "Box.app"},
        {FindFileKind::Alias, "link"},
        {FindFileKind::Email, "h.EMLX"},
        {FindFileKind::Invisible, "hidden"},
    };
    for (const auto &[kind, found] : kinds) {
        const QStringList names = found.split(' ');
        QStringList others = all.split(' ');
        // Removing names keeps the order of the rest, which matters because the results are
        // compared as one string.
        others.removeIf([&](const QString &name) { return names.contains(name); });
        catalogs.check({
            {numberRow(FindKind::Kind, FindChoice::Is, kind), found},
            {numberRow(FindKind::Kind, FindChoice::IsNot, kind), others.join(' ')},
        });
    }
    // Kind 16 is none of the kinds above. An unknown kind finds nothing, even when negated, rather
    // than everything.
    catalogs.check({{numberRow(FindKind::Kind, FindChoice::IsNot, 16), ""}});
}

TEST(FileMatchers, Dates)
{
    const QDateTime sunday = civil(2021, 3, 7, 9, 30);
    // The dates differ from "sunday" in chosen parts: "year" has the same day and month in 2020,
    // "month" is the next day, and "june" has the same day number and year. "none" has no date at
    // all.
    const std::pair<QString, QDateTime> dates[] = {{"none", {}}, {"sunday", sunday},
        {"year", civil(2020, 3, 7, 23, 59)}, {"month", civil(2021, 3, 8)}, {"june", civil(2021, 6, 7, 12, 0)},
        {"old", civil(1943, 3, 8)}};
    for (const quint16 kind : {FindKind::CreationDate, FindKind::ModificationDate}) {
        std::vector<FindableItem> items;
        for (const auto &[name, date] : dates) {
            // Both dates start out as "sunday" and only the one being tested is replaced, so a
            // matcher that reads the other date would find the wrong items.
            items.push_back({.path = name, .created = sunday, .modified = sunday});
            (kind == FindKind::CreationDate ? items.back().created : items.back().modified) = date;
        }
        FindCatalogs catalogs;
        catalogs.add("Disk", items);
        // Days are compared as a whole and times in minutes since midnight. "june", at exactly
        // 12:00, is not after 12 * 60, while "sunday" at 9:30 is before 9 * 60 + 31. An item
        // without a date matches only IsNot. Weekdays count from Sunday as 0 to Saturday as 6.
        catalogs.checkEveryComparison(
            {
                {dateRow(kind, FindDate::Is, sunday), "sunday"},
                {dateRow(kind, FindDate::IsNot, sunday), "none year month june old"},
                {dateRow(kind, FindDate::IsBefore, sunday), "year old"},
                {dateRow(kind, FindDate::IsAfter, sunday), "month june"},
                {dateRow(kind, FindDate::AnyYear, sunday), "sunday year"},
                {dateRow(kind, FindDate::InYear, sunday), "sunday month june"},
                {dateRow(kind, FindDate::InMonth, sunday), "sunday year month old"},
                {dateRow(kind, FindDate::InMonthAndYear, sunday), "sunday month"},
                {numberRow(kind, FindDate::OnWeekday, 0), "sunday"},
                {numberRow(kind, FindDate::OnWeekday, 1), "month june old"},
                {numberRow(kind, FindDate::OnWeekday, 6), "year"},
                {numberRow(kind, FindDate::TimeBefore, 9 * 60 + 31), "sunday month old"},
                {numberRow(kind, FindDate::TimeAfter, 12 * 60), "year"},
            },
            {FindDate::InRecentDays});
        // An undated item is neither before nor after any date, so "none" is missing even before
        // 2050. AnyYear ignores the year of the query, here 1899.
        catalogs.check({
            {dateRow(kind, FindDate::IsBefore, civil(1960, 1, 1)), "old"},
            {dateRow(kind, FindDate::IsBefore, civil(2050, 1, 1)), "sunday year month june old"},
            {dateRow(kind, FindDate::IsAfter, civil(2050, 1, 1)), ""},
            {dateRow(kind, FindDate::AnyYear, civil(1899, 3, 8)), "month old"},
        });
        // "june" is 4 days and 1 hour before this moment. It is still found with 4 days, since
        // calendar days are counted and not spans of 24 hours.
        const QDateTime now = civil(2021, 6, 11, 13, 0);
        EXPECT_EQ(matchesAt(now, numberRow(kind, FindDate::InRecentDays, 3), items), "");
        EXPECT_EQ(matchesAt(now, numberRow(kind, FindDate::InRecentDays, 4), items), "june");
        // Reaches back to 1921, before the oldest date, so only the undated item is left out.
        constexpr qint64 century = 100 * 365;
        EXPECT_EQ(matchesAt(now, numberRow(kind, FindDate::InRecentDays, century), items),
            "sunday year month june old");
    }
}

TEST(FileMatchers, Folders)
{
    FindCatalogs catalogs;
    // Folders end with a slash and must come before their contents, or findableItems would put the
    // contents at the top level.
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
    // A folder is found either for itself or for the folder it lies in. So "2020" is found as
    // containing "20" by its own path, and as not containing it because it lies in "Photos". In
    // the same way it has depth 0 and depth 1. "top" lies in no folder and has no depth. FolderIs
    // heeds case while Contains doesn't, and the regular expression sees a single folder name:
    // "^\\d+$" matches "2020" but wouldn't match "Photos/2020".
    catalogs.checkEveryComparison({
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
