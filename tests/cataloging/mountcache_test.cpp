/*
 * Checks how the volume of a catalog is found among the mounted ones, how certain the answer is
 * and how long it is remembered. A test describes the mounted volumes as JSON in a VolumeTable and
 * announces them with soMountOrUnmountHappened(); without this, paths found earlier would still be
 * given. It then makes catalogs with CatalogOnList and asks findVolumeOfCatalog() for path and
 * certainty, or the functions of the cache for the remembered answer. A path can come with
 * isCertain false: the volume fits, but it may be a copy or another disk.
 */
#include "cataloging/volumes/mountcache.h"

#include "cataloging/catalogonlist.h"
#include "cataloging/volumes/diskid.h"
#include "core/values/dates.h"
#include "support/volumetable.h"

#include <QDateTime>
#include <gtest/gtest.h>

namespace {
// The two are more than three years apart, so no time zone can explain the difference.
constexpr qint64 birthday = 1600000000, otherBirthday = 1500000000;

// The catalog's date goes without its seconds. 1600000000 is 40 seconds past a full minute, so it
// can match the volume's date just to the minute.
MacSeconds civil(qint64 unixTime)
{
    return convRemoveSecondsFromMacDate(convCFDateRefToMacTime(QDateTime::fromSecsSinceEpoch(unixTime)));
}

// Describes a catalog or a mounted volume in the same terms, so that a case spells out just what
// matters. A birth of 0 means no date. Without an id, the volume gets no file with a disk ID and
// the catalog no such field.
struct TestVolume {
    const char *name;
    qint64 birth = 0;
    quint64 size = 64000;
    const char *id = nullptr;
    // If just name and size fit, an ejectable volume stays uncertain while a fixed one counts as
    // certain.
    bool ejectable = true;
    const char *uuid = "";
    const char *drive = ""; // its serial number
    const char *device = nullptr; // by default, each volume is on its own
};
}

class VolumesOfCatalogs : public testing::Test {
protected:
    // What was found is remembered beyond a test, so it is dropped here. Otherwise the next test
    // could get paths in this one's folder.
    ~VolumesOfCatalogs() override { soMountOrUnmountHappened(); }

    // The volumes are mounted at "0", "1" and so on.
    void mount(const std::vector<TestVolume> &volumes)
    {
        QByteArrayList entries;
        for (const TestVolume &volume : volumes) {
            // The number of entries so far names the folder and is also the index that the cases
            // expect.
            const QString place = QString::number(entries.size());
            table.makeFolder(place);
            QFile file(table.path(place + "/.tavrolind.ulvanor.volinfo.xml"));
            // The folders are used again by the next case, so an ID from the former one has to go
            // even if this volume has none.
            file.remove();
            if (volume.id && file.open(QFile::WriteOnly))
                file.write("<disk-id>" + QByteArray(volume.id) + "</disk-id>");
            // DIR stands for the table's folder. Each arg() fills the lowest numbers left, so the
            // calls have to follow the placeholders: place and name for 1 and 2, then birth, size
            // and ejectable, then the last three together.
            entries.append(QString(
                R"({"mountPath": "DIR/%1", "name": "%2", "birth": %3, "totalBytes": %4, "ejectable": %5,
                "uuid": "%6", "serial": "%7", "device": "%8"})")
                               .arg(place, volume.name)
                               .arg(volume.birth)
                               .arg(volume.size)
                               .arg(volume.ejectable ? "true" : "false")
                               .arg(volume.uuid, volume.drive, volume.device ? volume.device : place)
                               .toUtf8());
        }
        ASSERT_TRUE(table.write('[' + entries.join(',') + ']'));
        // Has to come after the table is written, or lookups could still give the former volumes.
        soMountOrUnmountHappened();
    }

    const VolumeTable table;
};

TEST_F(VolumesOfCatalogs, AreFoundByWhatMakesThemUnique)
{
    // Sizes match if they differ by less than 2048: 64000 + 2047 and 64000 - 2047 fit, while at
    // 64000 + 2048 just the name is left and the answer is uncertain. IDs and UUIDs are compared
    // without regard to case. Dates 7 full hours apart can be one date in two time zones, so they
    // don't rule a volume out, but here it takes an equal UUID to be certain.
    static const struct {
        const char *what;
        // An equal ID doesn't have to mean the same disk, as it is in a file that gets copied with
        // the others: Backup with ID A but another name and size is found, but not certain.
        TestVolume catalog;
        // In several cases a wrong volume comes first, so taking the first that fits isn't enough.
        // Between clones that nothing tells apart, the first is expected.
        std::vector<TestVolume> mounted;
        int found; // -1: none
        // Two clones with equal IDs, dates and UUIDs stay uncertain even when the serial number of
        // a drive picks one. Two entries with the device sdb1, however, are one disk, so either
        // path is right.
        bool isCertain;
    } cases[] = {
        {"an equal ID wins over name, date and size", {"Photos", birthday, 64000, "A"},
            {{"Photos", birthday}, {"Renamed", 0, 64000, "a"}}, 1, true},
        {"of two copies, the one with the name", {"Photos", 0, 64000, "A"},
            {{"Copy", 0, 64000, "A"}, {"Photos", 0, 64000, "A"}}, 1, true},
        {"a disk with all files of the catalog's, including its ID", {"Photos", birthday, 64000, "A"},
            {{"Photos", otherBirthday, 64000, "A"}}, 0, false},
        {"such a stick", {"Photos", 0, 64000, "A"}, {{"Backup", 0, 99000, "A"}}, 0, false},
        {"the same on a file system without dates", {"Photos", birthday, 64000, "A"},
            {{"Photos", 0, 99000, "A"}}, 0, false},
        {"the same on an equal disk", {"Photos", 0, 64000, "A", true, "1234-ABCD"},
            {{"Photos", 0, 64000, "A", true, "5678-ABCD"}}, 0, false},
        {"the disk itself, as another program writes its UUID", {"Photos", 0, 64000, "A", true, "1234-ABCD"},
            {{"Photos", 0, 64000, "A", true, "1234-abcd"}}, 0, true},
        {"of two with one ID and name, the one with the date", {"Photos", birthday, 64000, "A"},
            {{"Photos", otherBirthday, 64000, "A"}, {"Photos", birthday, 64000, "A"}}, 1, true},
        {"another ID rules out", {"NO NAME", 0, 64000, "A"}, {{"NO NAME", 0, 64000, "B"}}, -1, false},
        {"a new disk, formatted in the same minute", {"Backup", birthday, 64000, "A", true, "1234-ABCD"},
            {{"Backup", birthday, 64000, nullptr, true, "5678-ABCD"}}, -1, false},
        {"a disk whose backup comes first; neither has an ID",
            {"Photos", birthday, 64000, nullptr, true, "1234-ABCD"},
            {{"Photos", birthday, 64000, nullptr, true, "5678-ABCD"},
                {"Photos", birthday, 64000, nullptr, true, "1234-abcd"}},
            1, true},
        {"another UUID rules out", {"Photos", 0, 64000, nullptr, false, "1234-ABCD"},
            {{"Photos", 0, 64000, nullptr, false, "5678-ABCD"}}, -1, false},
        {"another date rules out", {"Photos", birthday}, {{"Photos", otherBirthday}}, -1, false},
        {"an equal date", {"Photos", birthday, 64000, "A"}, {{"Photos", 0}, {"photos", birthday, 99000}}, 1,
            true},
        {"a date told in another time zone", {"Photos", birthday + 7 * 3600}, {{"Photos", birthday}}, 0,
            false},
        {"the same with an equal UUID", {"Photos", birthday + 7 * 3600, 64000, nullptr, true, "1234-ABCD"},
            {{"Photos", birthday, 64000, nullptr, true, "1234-ABCD"}}, 0, true},
        {"sticks of one make", {"NO NAME"}, {{"NO NAME", 0, 99000}, {"NO NAME", 0, 64000 + 2047}}, 1, false},
        {"a disk of this size", {"Data"}, {{"Data", 0, 64000 - 2047, nullptr, false}}, 0, true},
        {"a disk that should have an ID", {"Data", 0, 64000, "A"}, {{"Data", 0, 64000, nullptr, false}}, 0,
            false},
        {"a name alone", {"Data"}, {{"Data", 0, 64000 + 2048, nullptr, false}}, 0, false},
        {"a name as a Mac shows it", {"Photos.localized", birthday}, {{"Photos", birthday}}, 0, true},
        {"a server that is gone", {"Photos", 0, 64000, "A"}, {{"Photos", 0, 0, "A"}}, -1, false},
        {"another name", {"Photos", birthday}, {{"Music", birthday}}, -1, false},
        {"a disk and its clone", {"Photos", birthday, 64000, "A", true, "1234-ABCD"},
            {{"Photos", birthday, 64000, "A", true, "1234-ABCD"},
                {"Photos", birthday, 64000, "A", true, "1234-ABCD"}},
            0, false},
        {"the same in two docks, which may have been swapped",
            {"Photos", birthday, 64000, "A", true, "1234-ABCD", "dock 2"},
            {{"Photos", birthday, 64000, "A", true, "1234-ABCD", "dock 1"},
                {"Photos", birthday, 64000, "A", true, "1234-ABCD", "dock 2"}},
            1, false},
        {"a disk that is mounted twice", {"Photos", birthday, 64000, "A", true, "1234-ABCD"},
            {{"Photos", birthday, 64000, "A", true, "1234-ABCD", "", "sdb1"},
                {"Photos", birthday, 64000, "A", true, "1234-ABCD", "", "sdb1"}},
            0, true},
    };
    for (const auto &test : cases) {
        dbmemCatBlock block;
        // A missing date has to stay 0, since civil(0) would turn it into a real date around 1970.
        block.mVolumeCreated = test.catalog.birth ? civil(test.catalog.birth) : 0;
        block.mSizeOfVolume = test.catalog.size;
        CatalogFields fields;
        if (test.catalog.id)
            fields.insert(CatalogField::DiskId, test.catalog.id);
        fields.insert(CatalogField::VolumeUuid, test.catalog.uuid);
        fields.insert(CatalogField::SerialNumber, test.catalog.drive);
        // Lives for one round, so that the next case doesn't meet it as another catalog that
        // claims the volume.
        const CatalogOnList catalog(test.catalog.name, block, fields);
        mount(test.mounted);
        const VolumeOfCatalog found = findVolumeOfCatalog(catalog.id);
        EXPECT_EQ(found.path, test.found < 0 ? QString() : table.path(QString::number(test.found)))
            << test.what;
        EXPECT_EQ(found.isCertain, test.isCertain) << test.what;
    }
}

TEST_F(VolumesOfCatalogs, AreFoundAfterTheComputerGotAnotherName)
{
    // The volume at the root bears the computer's name. If a catalog's name equals the computer
    // name in MoreText, it may differ from today's name, but the UUID must still be the same. With
    // the names old and other, the equal UUID doesn't help.
    static const struct {
        const char *volumeName, *computer, *uuid;
        bool isFound;
    } cases[] = {
        {"old", "old", "1234", true}, {"old", "other", "1234", false}, {"old", "old", "5678", false}};
    ASSERT_TRUE(table.write(R"([{"mountPath": "/", "name": "new", "totalBytes": 64000, "uuid": "1234"}])"));
    soMountOrUnmountHappened();
    for (const auto &test : cases) {
        dbmemCatBlock block;
        // Equal to totalBytes above, so the size can't be what decides between the cases.
        block.mSizeOfVolume = 64000;
        const CatalogOnList catalog(test.volumeName, block,
            {{CatalogField::MoreText, test.computer}, {CatalogField::VolumeUuid, test.uuid}});
        const VolumeOfCatalog found = findVolumeOfCatalog(catalog.id);
        EXPECT_EQ(found.path, test.isFound ? "/" : QString()) << test.computer << test.uuid;
        EXPECT_EQ(found.isCertain, test.isFound);
    }
}

TEST_F(VolumesOfCatalogs, AreNotReplacedByABackupThatHasItsOwnCatalog)
{
    // isReplaced tells if the backup still stands in for the original once it has a catalog too.
    // It doesn't if its cataloged folder is the same or contains the original's: Trips contains
    // Trips:Rome, but Trips:R just begins with the same letters.
    static const struct {
        const char *original, *backup; // the cataloged folders; empty for the whole disk
        bool isReplaced;
    } cases[] = {
        {"", "", false},
        {"Trips:Rome", "", false},
        {"Trips:Rome", "Trips", false},
        {"Trips:Rome", "Trips:Rome", false},
        {"Trips:Rome", "Trips:R", true}, // perhaps the disk's other catalog, which already knows the new disk
        {"", "Trips", true},
    };
    // The disk has the ID of the original, as after copying all files, but the UUID of the
    // backup's catalog.
    mount({{"Backup", 0, 64000, "A", true, "5678-ABCD"}});
    const auto catalogOf = [](const char *name, const char *uuid, const char *folder) {
        return std::make_unique<CatalogOnList>(name, dbmemCatBlock(),
            CatalogFields{{CatalogField::DiskId, "A"}, {CatalogField::VolumeUuid, uuid},
                {CatalogField::FolderPath, folder}});
    };
    for (const auto &test : cases) {
        const auto original = catalogOf("Photos", "1234-ABCD", test.original);
        EXPECT_TRUE(soIsVolumeForCatalogOnline(original->id)) << "the new disk of people who have no other";
        const auto backup = catalogOf("Backup", "5678-ABCD", test.backup);
        // The path found above was remembered for the original. This call with the backup's ID
        // must make the original be looked for again too, or its answer would stay true.
        soMountCacheRemoveCatalog(backup->id); // as after cataloging
        EXPECT_EQ(soIsVolumeForCatalogOnline(original->id), test.isReplaced)
            << test.original << " and " << test.backup;
        EXPECT_TRUE(soIsVolumeForCatalogOnline(backup->id));
    }
}

TEST_F(VolumesOfCatalogs, AreFoundEvenIfTheIDOfAnotherDiskWasCopiedToThem)
{
    const auto catalogOf = [](const char *name, const char *uuid, const char *id, quint64 size) {
        dbmemCatBlock block;
        block.mSizeOfVolume = size;
        return CatalogOnList(name, block, {{CatalogField::DiskId, id}, {CatalogField::VolumeUuid, uuid}});
    };
    const CatalogOnList small = catalogOf("Small", "1234-ABCD", "A", 64000);
    const CatalogOnList large = catalogOf("Large", "5678-ABCD", "B", 99000);
    // The large disk now has the ID of the small one instead of B. Its UUID and size still speak
    // for its own catalog, and the small catalog must not claim it by the ID.
    mount({{"Large", 0, 99000, "A", true, "5678-ABCD"}});
    EXPECT_TRUE(findVolumeOfCatalog(large.id).isCertain);
    EXPECT_TRUE(findVolumeOfCatalog(small.id).path.isNull());
    // With ID A on both disks, the ID tells nothing, and each has to be found by its other values.
    mount({{"Large", 0, 99000, "A", true, "5678-ABCD"}, {"Small", 0, 64000, "A", true, "1234-ABCD"}});
    EXPECT_EQ(findVolumeOfCatalog(large.id).path, table.path("0"));
    EXPECT_EQ(findVolumeOfCatalog(small.id).path, table.path("1"));
}

TEST_F(VolumesOfCatalogs, AreRecognizedByTheirAddressIfTheServerDoesNotReportASize)
{
    const QByteArray address = "ftp://ann@nas.local/";
    const CatalogOnList catalog("nas.local", {}, {{CatalogField::VolumeAlias, address}});
    table.makeFolder("share");
    // Writes the table anew and announces it, so each call is a fresh lookup. It uses EXPECT
    // because ASSERT works just in functions that return nothing.
    const auto find = [&](const QByteArray &url, const QByteArray &more) {
        EXPECT_TRUE(table.write(R"([{"mountPath": "DIR/share", "name": "nas.local", "network": true,
            "remountUrl": ")"
            + url + '"' + more + "}]"));
        soMountOrUnmountHappened();
        return findVolumeOfCatalog(catalog.id);
    };
    const QByteArray hasNoSize = R"(, "sizeUnknown": true)";
    EXPECT_EQ(find(address, hasNoSize).path, table.path("share"));
    EXPECT_TRUE(find(address, hasNoSize).isCertain);
    // Another user name in the address is enough to lose certainty.
    EXPECT_FALSE(find("ftp://bert@nas.local/", hasNoSize).isCertain);
    // Without sizeUnknown, a missing size counts as a server that is gone, and then even an equal
    // address doesn't help.
    EXPECT_TRUE(find(address, {}).path.isNull()) << "its server is gone";
}

TEST_F(VolumesOfCatalogs, AreNotCertainIfAnotherShareHasTheirDiskID)
{
    // The share has ID A in all three cases, so it is found each time. To be certain takes an
    // equal name, as in the first case, or an equal address, as in the second, where neither the
    // user name nor the capital letter counts as a difference.
    static const struct {
        const char *name, *address;
        bool isCertain;
    } cases[] = {
        {"Photos", "smb://192.168.1.5/photos", true},
        {"media", "smb://ann@nas.local/Photos", true},
        {"Backup", "smb://nas.local/backup", false},
    };
    const CatalogOnList catalog(
        "Photos", {}, {{CatalogField::DiskId, "A"}, {CatalogField::VolumeAlias, "smb://nas.local/photos"}});
    table.makeFolder("share");
    QFile file(table.path("share/.tavrolind.ulvanor.volinfo.xml"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("<disk-id>A</disk-id>") > 0);
    // The ID has to be in the file before the lookups read it, not just in the buffer.
    file.close();
    for (const auto &test : cases) {
        EXPECT_TRUE(table.write(QString(R"([{"mountPath": "DIR/share", "name": "%1", "network": true,
            "remountUrl": "%2", "totalBytes": 64000}])")
                                    .arg(test.name, test.address)
                                    .toUtf8()));
        soMountOrUnmountHappened();
        EXPECT_EQ(findVolumeOfCatalog(catalog.id).path, table.path("share")) << test.address;
        EXPECT_EQ(findVolumeOfCatalog(catalog.id).isCertain, test.isCertain) << test.address;
    }
}

TEST_F(VolumesOfCatalogs, AreRememberedUntilAVolumeIsMountedOrUnmounted)
{
    const CatalogOnList photos("Photos"), music("Music");
    mount({{"Photos"}});
    EXPECT_TRUE(soIsVolumeForCatalogOnline(photos.id));
    EXPECT_FALSE(soIsVolumeForCatalogOnline(music.id));

    // Music takes the place of Photos in the table, but without an announcement.
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/0", "name": "Music", "totalBytes": 64000}])"));
    EXPECT_EQ(soCheckForVolume(photos.id), table.path("0")); // the change hasn't been announced yet
    // This function is content with a remembered no, unlike soCheckForVolume() in the next line.
    EXPECT_FALSE(soIsVolumeForCatalogOnline(music.id));
    EXPECT_EQ(soCheckForVolume(music.id), table.path("0")); // a missing volume is looked for again
    soMountOrUnmountHappened();
    EXPECT_TRUE(soCheckForVolume(photos.id).isNull());

    // A path that is added this way is given back as it is, although the table has no volume
    // there.
    soMountCacheAddCatalog(photos.id, "/elsewhere");
    EXPECT_EQ(soCheckForVolume(photos.id), "/elsewhere");
    // Forgets the added path, so the next call goes by the table, where Photos is gone.
    soMountCacheRemoveCatalog(photos.id);
    EXPECT_TRUE(soCheckForVolume(photos.id).isNull());
    // An ID that no catalog here has gives no path.
    EXPECT_TRUE(soCheckForVolume(4711).isNull());
}
