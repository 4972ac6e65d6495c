/*
 * Checks which items a display filter lets through, by text, rating, label, kind and attribute,
 * and how its settings are stored. The fixture writes ready-made records into the fields of a few
 * sample files, and shown() gives the names that pass, in list order. Many tests are tables of a
 * filter and the expected names, so a new rule usually needs one more row. The last test works on
 * the stored bytes of the settings and needs no library.
 */
#include "browser/navigation/displayfilter.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/fixtures/standins.h"
#include "catalog/media/mediainfo.h"
#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"

#include <gtest/gtest.h>

using Filter = DisplayFilter;
using Settings = DisplayFilterSettings;

class DisplayFilters : public testing::Test {
protected:
    DisplayFilters()
    {
        // Names and keywords are kept one on each line. "==tom" matches the whole line "Tom",
        // while "==anna" does not match "Anna Berg".
        iptcFullData wide = {.rating = 4, .subLocation = "Harbour", .persons = "Anna Berg\nTom"};
        wide.texts[IptcText::Caption] = "Evening";
        wide.texts[IptcText::Keywords] = "boat\nsea";
        iptcFullData tall = {.rating = 2};
        tall.texts[IptcText::Keywords] = "seaside";
        exifDataRecord exif;
        // The position in the list tells the strings apart: "maker" is found as the camera's maker
        // but not as its model.
        exif.exifStrings = {"", "Maker", "Model"};
        exifSetPosition(exif, 12, 3);
        store("wide.jpg", ItemField::Iptc, wide.encode());
        store("wide.jpg", ItemField::Exif, exif.encode());
        store("tall.png", ItemField::Iptc, tall.encode());
        // A record that exists but is empty, so the film has metadata and yet no rating.
        store("film.mov", ItemField::Iptc, iptcGetEmptyData());
        // The widths 1000 and 999 lie on either side of the limit between Large and Small. The
        // number of pixels cannot be the measure: tall.png has more of them and still counts as
        // small.
        storeSize("wide.jpg", MediaType::Jpeg, 1000, 800);
        storeSize("tall.png", MediaType::Png, 999, 1200);
        storeSize("film.mov", MediaType::QuickTime, 500, 500);
        storeField(itemAt(disk, "song.mp3"), ItemField::Comment, "Café", ItemFlag::HasComment);
        // The label is a number inside the flags, moved up by LabelShift. The file gets label 3
        // and the folder label 5.
        storeFlags(itemAt(disk, "song.mp3"), 3 << ItemFlag::LabelShift);
        storeFlags(itemAt(disk, "box"), 5 << ItemFlag::LabelShift);
    }

    std::string shown(const Filter &filter) const
    {
        return namesOf(filter.filteredItems(disk->subNodes())).join(' ').toStdString();
    }
    // For an item that is not in the sample disk's list, such as the disk itself.
    static bool passes(const Filter &filter, const ItemRef &item)
    {
        return !filter.filteredItems({item}).isEmpty();
    }

    const SampleLibrary library;
    // The last name is made of signs that have a meaning in filter texts, to show that they can
    // also be looked for in names.
    const ItemRef disk =
        library.add("Disk", {{"box/in"}, {"wide.jpg"}, {"tall.png"}, {"film.mov"}, {"song.mp3"}, {"##=="}});
    const std::string all = "box wide.jpg tall.png film.mov song.mp3 ##==";

private:
    void store(const QString &name, quint32 field, const QByteArray &bytes) const
    {
        storeField(itemAt(disk, name), field, bytes, ItemFlag::HasMetadata);
    }
    void storeSize(const QString &name, quint16 type, quint32 width, quint32 height) const
    {
        // Width and height share one number, with the width in the upper 16 bits: 1000 and 800
        // give 65536800. Both must stay below 65536, or they would run into each other or be cut
        // off.
        store(name, ItemField::MediaInfo, tmMediaInfo{type, 8, width << 16 | height}.encode());
    }
};

TEST_F(DisplayFilters, TextsRatingsAndLabels)
{
    const std::pair<Filter, std::string> cases[] = {
        {{}, all},
        {{"G"}, "wide.jpg tall.png song.mp3"},
        {{"G", 7}, "wide.jpg tall.png song.mp3"},
        {{"==BOX"}, "box"},
        {{"==bo"}, ""},
        {{"!=box"}, "wide.jpg tall.png film.mov song.mp3 ##=="},
        {{"=="}, "##=="},
        {{"##"}, "##=="},
        {{"CAFE\u0301", Filter::Comment}, "song.mp3"},
        {{"@@", Filter::Comment}, "song.mp3"},
        {{"##", Filter::Comment}, "box wide.jpg tall.png film.mov ##=="},
        {{"!=café", Filter::Comment}, "box wide.jpg tall.png film.mov ##=="},
        {{"even", Filter::Caption}, "wide.jpg"},
        {{"sea", Filter::Keywords}, "wide.jpg tall.png"},
        {{"==SEA", Filter::Keywords}, "wide.jpg"},
        {{"!=sea", Filter::Keywords}, "box tall.png film.mov song.mp3 ##=="},
        {{"==tom", Filter::Persons}, "wide.jpg"},
        {{"==anna", Filter::Persons}, ""},
        {{"harb", Filter::Location}, "wide.jpg"},
        {{"maker", Filter::CameraMaker}, "wide.jpg"},
        {{"maker", Filter::CameraModel}, ""},
        {{"model", Filter::CameraModel}, "wide.jpg"},
        {{.rating = Filter::Rating::Some}, "wide.jpg tall.png"},
        {{.rating = Filter::Rating::Exactly, .stars = 2}, "tall.png"},
        {{.rating = Filter::Rating::AtLeast, .stars = 2}, "wide.jpg tall.png"},
        {{.rating = Filter::Rating::AtLeast, .stars = 3}, "wide.jpg"},
        {{.rating = Filter::Rating::None}, "film.mov"},
        {{.label = Filter::SomeLabel}, "box song.mp3"},
        {{.label = 3}, "song.mp3"},
        {{.text = "o", .label = 0}, "film.mov"},
    };
    for (const auto &[filter, expected] : cases)
        EXPECT_EQ(shown(filter), expected) << filter.text.toStdString() << " in " << filter.field;
}

TEST_F(DisplayFilters, NewPhotosHaveNoStars)
{
    // None of these has a rating record. The photo counts as having no stars, while the text file
    // and the folder with a photo's name are not things to rate.
    const ItemList card = library.add("Card", {{"fresh.jpg"}, {"letter.txt"}, {"shots.png/a"}})->subNodes();
    const Filter noStars = {.rating = Filter::Rating::None};
    EXPECT_EQ(namesOf(noStars.filteredItems(card)), QStringList("fresh.jpg"));
}

TEST_F(DisplayFilters, KindsAndAttributes)
{
    // Everything is shown by default, so only the kinds to leave out are named.
    const auto hiding = [this](std::initializer_list<Settings::Kind> kinds) {
        Filter filter;
        for (const Settings::Kind kind : kinds)
            filter.settings.shows[kind] = false;
        return shown(filter);
    };
    EXPECT_EQ(hiding({Settings::Folders, Settings::Songs}), "wide.jpg tall.png film.mov ##==");
    EXPECT_EQ(hiding({Settings::Photos, Settings::Movies}), "box song.mp3 ##==");
    // The file "##==" belongs to Others, which is the only difference from the check before.
    EXPECT_EQ(hiding({Settings::Photos, Settings::Movies, Settings::Others}), "box song.mp3");

    // Files without a known size match none of the formats and sizes, so song.mp3 is missing from
    // all of those rows. With and Without, in contrast, divide the whole list between them.
    const std::tuple<Settings::Attribute, quint32, std::string> cases[] = {
        {Settings::Thumbnail, Settings::With, ""},
        {Settings::Thumbnail, Settings::Without, all},
        {Settings::Keywords, Settings::With, "wide.jpg tall.png"},
        {Settings::Persons, Settings::With, "wide.jpg"},
        {Settings::Persons, Settings::Without, "box tall.png film.mov song.mp3 ##=="},
        {Settings::Geotag, Settings::With, "wide.jpg"},
        {Settings::Format, Settings::Landscape, "wide.jpg"},
        {Settings::Format, Settings::Portrait, "tall.png"},
        {Settings::Format, Settings::Square, "film.mov"},
        {Settings::Online, Settings::With, ""},
        {Settings::Online, Settings::Without, all},
        {Settings::ImageSize, Settings::Small, "tall.png film.mov"},
        {Settings::ImageSize, Settings::Large, "wide.jpg"},
    };
    for (const auto &[attribute, wanted, expected] : cases) {
        Filter filter;
        filter.settings.wants[attribute] = wanted;
        EXPECT_EQ(shown(filter), expected) << attribute << ' ' << wanted;
    }
    // An album passes although the filter has a text, so that it does not vanish from a list while
    // people type.
    EXPECT_TRUE(passes({"nowhere"}, VextalItem::itemCreateMetaItem(ItemClass::Album, 1)));
}

TEST_F(DisplayFilters, CatalogsAreAsOnlineAsTheirMedia)
{
    // Until a path is set, the medium counts as absent.
    const Installed<MediumAt> medium;
    Filter online, offline;
    online.settings.wants[Settings::Online] = Settings::With;
    offline.settings.wants[Settings::Online] = Settings::Without;
    EXPECT_FALSE(passes(online, disk));
    EXPECT_TRUE(passes(offline, disk));
    // The filters and the disk stay the same, so the answer must be worked out anew at each call.
    medium->path = "/medium";
    EXPECT_TRUE(passes(online, disk));
    EXPECT_FALSE(passes(offline, disk));
}

TEST_F(DisplayFilters, LongListsKeepTheirOrder)
{
    ItemList items, expected;
    for (int i = 0; i < 20'000; ++i) {
        // Since 7 leaves 1 when divided by 6, the index runs through 0 to 5 again and again. Three
        // of the six names contain an "o", which makes 10,000 matches spread over the whole list.
        items << disk->subNodeAtIndex(i * 7 % 6)->copyWithParent({});
        if (items.last()->name().contains('o'))
            expected << items.last();
    }
    EXPECT_TRUE(Filter{"o"}.filteredItems(items) == expected);
}

TEST(DisplayFilterSettings, AreThirtySixBytes)
{
    const QByteArray stored = QByteArray::fromHex(
        "0100010001 aabbcc 01000000 02000000 00000000 00000000 03000000 00000000 02000000");
    // The three bytes aabbcc belong to no setting, but they have to survive reading, storing and
    // writing.
    Settings settings = Settings::decode(stored);
    EXPECT_FALSE(settings.shows[Settings::Others] || settings.shows[Settings::Songs]);
    EXPECT_EQ(settings.wants[Settings::Format], Settings::Square);
    settings.writeToPreferences("someFilter");
    EXPECT_EQ(Settings::fromPreferences("someFilter").encode(), stored);

    // Going back to the default sets the first five bytes and clears the last 28, and leaves the
    // three between them alone.
    settings.setToDefault();
    EXPECT_TRUE(settings.showsAll());
    EXPECT_EQ(settings.encode(), QByteArray::fromHex("0101010101aabbcc") + QByteArray(28, 0));
    // Data that ends too early is no error. The two bytes given are used, and the rest keeps its
    // default: three more kinds shown and nothing else asked for.
    EXPECT_EQ(
        Settings::decode(stored.first(2)).encode(), QByteArray::fromHex("0100010101") + QByteArray(31, 0));
    EXPECT_TRUE(Settings::fromPreferences("noFilter").showsAll());
}
