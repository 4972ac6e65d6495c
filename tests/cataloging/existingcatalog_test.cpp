/*
 * Checks caCheckDoubles, which compares a cataloging request with the catalogs on the list and
 * answers whether to make a new one, update one, cancel, or that it isn't sure. VolumeTable
 * describes the mounted volumes, CatalogOnList supplies the catalogs, and requestFor builds a
 * request from a path on the volume. The answer depends on names, sizes, disk IDs and folder paths
 * as well as on updateExisting and duplicateMode; in the Ask mode, the handler in
 * AnsweredQuestions answers for people.
 */
#include "cataloging/volumes/existingcatalog.h"

#include "cataloging/catalogonlist.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/workbench/answeredquestions.h"
#include "support/privatemounts.h"
#include "support/volumetable.h"

#include <gtest/gtest.h>
#include <sys/mount.h>

class ExistingCatalogs : public testing::Test {
protected:
    ExistingCatalogs()
    {
        // A catalog's folder path separates folders with colons and has a slash where the disk has
        // a colon: "a:b/c" is kept as "a/b:c".
        table.makeFolder("stick/a:b/c");
        table.makeFolder(QString("stick/") + composed);
        table.makeFolder(QString("stick/") + decomposed);
        mount({});
    }

    // Rewrites the whole table. The text is put in after the last property, so it has to begin
    // with a comma; a size given there comes second and is meant to replace the 64000 bytes.
    void mount(const QByteArray &more)
    {
        EXPECT_TRUE(table.write(R"([{"mountPath": "DIR/stick", "name": "NO NAME", "totalBytes": 64000,
            "freeBytes": 5000, "ejectable": true)"
            + more + "}]"));
    }
    // The sizes equal those in mount(), so a catalog with this block looks like one of that
    // volume.
    static dbmemCatBlock blockOf(quint32 flags, quint64 free = 5000)
    {
        dbmemCatBlock block;
        block.mSizeOfVolume = 64000;
        block.mFreeSpaceOnVolume = free;
        block.mMoreFlags |= flags;
        return block;
    }
    catSettingsBlock requestFor(const QString &path) const
    {
        catSettingsBlock request;
        request.sourcePath = table.path(path);
        setupCatalogingPrefs(request);
        // Needs volumePath, so setupCatalogingPrefs comes first. The request keeps these sizes
        // even if the table changes later.
        EXPECT_EQ(feGetVolumeInfo(request.volumePath, &request.volumeInfo), 0);
        return request;
    }

    static constexpr char composed[] = "\u00e9", decomposed[] = "e\u0301";
    const VolumeTable table;
    quint32 found = 0;
};

TEST_F(ExistingCatalogs, AreFoundForTheSameVolumeOrFolder)
{
    // A folder catalog matches only a request for that folder, and a volume catalog only one for
    // the whole volume. The folder path may begin with the volume's name. The two spellings of é
    // are two folders on this disk, so the other one doesn't match.
    const struct {
        const char *path;
        quint32 flags;
        const char *folder;
        bool isSame;
    } cases[] = {
        {"stick", 0, nullptr, true},
        {"stick", 0, "", true}, // the catalog was reconnected
        {"stick", CatalogFlag::FolderCatalog, "a/b:c", false},
        {"stick/a:b/c", CatalogFlag::FolderCatalog, "a/b:c", true},
        {"stick/a:b/c", CatalogFlag::FolderCatalog, "NO NAME:a/b:c", true},
        {"stick/a:b/c", CatalogFlag::FolderCatalog, "a/b", false},
        {"stick/a:b/c", 0, nullptr, false},
        {"stick/\u00e9", CatalogFlag::FolderCatalog, composed, true},
        {"stick/\u00e9", CatalogFlag::FolderCatalog, decomposed, false},
    };
    for (const auto &test : cases) {
        // Has the right sizes but another name, so it must not be taken for the volume.
        const CatalogOnList other("Music", blockOf(0));
        const CatalogOnList catalog("No name", blockOf(test.flags),
            test.folder ? CatalogFields{{CatalogField::FolderPath, test.folder}} : CatalogFields());
        const catSettingsBlock request = requestFor(test.path);
        EXPECT_EQ(
            caCheckDoubles(request, &found), test.isSame ? DuplicateAnswer::Cancel : DuplicateAnswer::MakeNew)
            << test.path << ' ' << test.folder;
    }
    EXPECT_EQ(caCheckDoubles(requestFor("stick"), &found), DuplicateAnswer::MakeNew); // no catalog yet
    EXPECT_EQ(found, 0u);
}

// Or on one that is mounted in two places.
TEST_F(ExistingCatalogs, AreFoundOnADiskThatTreatsBothSpellingsOfANameAsTheSame)
{
    // The bind mount makes the decomposed name lead to the composed folder, so both paths reach
    // the same one. Here the catalog with the other spelling has to match, unlike in the test
    // above.
    const QByteArray one = table.path(QString("stick/") + composed).toUtf8(),
                     other = table.path(QString("stick/") + decomposed).toUtf8();
    if (!hasPrivateMounts() || ::mount(one.constData(), other.constData(), nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    const CatalogOnList catalog(
        "No name", blockOf(CatalogFlag::FolderCatalog), {{CatalogField::FolderPath, decomposed}});
    EXPECT_EQ(caCheckDoubles(requestFor(QString("stick/") + composed), &found), DuplicateAnswer::Cancel);
    ::umount(other.constData());
}

TEST_F(ExistingCatalogs, AreUpdatedWithoutAQuestionOnlyIfTheVolumeIsCertain)
{
    const CatalogOnList catalog("NO NAME", blockOf(0));
    catSettingsBlock request = requestFor("stick");
    request.updateExisting = true;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::NotSure); // others look the same
    mount(R"(, "readOnly": true)");
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::NotSure);
    // The request is still the same, only the table has changed. Name and sizes are enough to be
    // certain of a read-only optical disc, but not of a volume that is merely read-only.
    mount(R"(, "readOnly": true, "optical": true)");
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::UpdateExisting);
    EXPECT_EQ(found, catalog.id);

    request.updateExisting = false;
    // The wish for a new catalog wins although the volume is certain.
    request.duplicateMode = DuplicateMode::MakeNew;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::MakeNew);
}

TEST_F(ExistingCatalogs, OfADiskAreNeverReplacedByItsBackupWithoutAQuestion)
{
    writeFile(table.path("stick/.tavrolind.ulvanor.volinfo.xml"), "<disk-id>A</disk-id>");
    const CatalogOnList catalog("Photos", blockOf(0), {{CatalogField::DiskId, "A"}});
    catSettingsBlock request = requestFor("stick");
    request.updateExisting = true;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::UpdateExisting); // only its name is different
    // The disk ID is still A, but the catalog knows a disk of 64000 bytes. A copied ID file would
    // look like this, so the ID alone isn't enough.
    mount(R"(, "totalBytes": 99000)");
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::NotSure);

    const Installed<AnsweredQuestions> people;
    // Starts as true so that the check below fails if nobody was asked.
    bool isCertain = true;
    people->onDuplicate = [&](const DuplicateQuestion &question) {
        isCertain = question.isCertain;
        return DuplicateAnswer::MakeNew;
    };
    request.duplicateMode = DuplicateMode::Ask;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::MakeNew);
    EXPECT_FALSE(isCertain);
}

TEST_F(ExistingCatalogs, StayWithTheirDiskWhileItsCloneGetsOneOfItsOwn)
{
    const QString disk = table.path("stick"), clone = table.path("clone");
    const QByteArray file = "/.tavrolind.ulvanor.volinfo.xml";
    table.makeFolder("clone");
    writeFile(disk + file, "<disk-id>A</disk-id>");
    writeFile(clone + file, "<disk-id>A</disk-id>");
    // The two differ only in device and path, so name, size and disk ID can't tell the clone from
    // the disk.
    EXPECT_TRUE(
        table.write(R"([{"mountPath": "DIR/stick", "device": "b", "name": "NO NAME", "totalBytes": 64000},
        {"mountPath": "DIR/clone", "device": "c", "name": "NO NAME", "totalBytes": 64000}])"));
    soMountOrUnmountHappened();
    const CatalogOnList catalog("NO NAME", blockOf(0), {{CatalogField::DiskId, "A"}});
    EXPECT_FALSE(cachedVolumeOfCatalog(catalog.id).isCertain);
    catSettingsBlock request = requestFor("clone");
    request.updateExisting = true;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::NotSure);

    const Installed<AnsweredQuestions> people;
    people->onDuplicate = [](const DuplicateQuestion &question) {
        EXPECT_FALSE(question.isCertain);
        return DuplicateAnswer::MakeNew;
    };
    request.duplicateMode = DuplicateMode::Ask;
    // Making a new catalog for the clone also gives the clone another disk ID. A then belongs to
    // one volume again, and the old catalog becomes certain of its disk.
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::MakeNew);
    EXPECT_EQ(soCopyDeviceIDString(disk), "A");
    EXPECT_NE(soCopyDeviceIDString(clone), "A");
    EXPECT_TRUE(cachedVolumeOfCatalog(catalog.id).isCertain);
    EXPECT_EQ(cachedVolumeOfCatalog(catalog.id).path, disk);
    // The mount cache must not carry the volumes of this test into the next.
    soMountOrUnmountHappened();
}

TEST_F(ExistingCatalogs, RecognizeTheirVolumeByItsDiskIDOncePeopleHaveConfirmedIt)
{
    const QByteArray id = "A";
    writeFile(table.path("stick/.tavrolind.ulvanor.volinfo.xml"), "<disk-id>" + id + "</disk-id>");
    const CatalogOnList catalog("NO NAME", blockOf(0));
    const Installed<AnsweredQuestions> people;
    // The catalog starts without a disk ID. This answer is what allows the ID on the disk to be
    // stored in it.
    people->onDuplicate = [](const DuplicateQuestion &) { return DuplicateAnswer::UpdateExisting; };
    catSettingsBlock request = requestFor("stick");
    request.duplicateMode = DuplicateMode::Ask;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::UpdateExisting);
    EXPECT_EQ(CatalogList::singleton().find(catalog.id)->field(CatalogField::DiskId), id);
}

TEST_F(ExistingCatalogs, LearnNothingFromADiskThatCameDuringTheQuestion)
{
    const CatalogOnList catalog("NO NAME", blockOf(0));
    const Installed<AnsweredQuestions> people;
    people->onDuplicate = [&](const DuplicateQuestion &) {
        // Swaps the disk for an empty folder at the same path. The answer was about the old disk,
        // so the catalog must not take an ID from the new one, and the new one must not get an ID
        // file.
        EXPECT_TRUE(QDir().rename(table.path("stick"), table.path("pulled out")));
        table.makeFolder("stick");
        return DuplicateAnswer::UpdateExisting;
    };
    catSettingsBlock request = requestFor("stick");
    request.duplicateMode = DuplicateMode::Ask;
    caCheckDoubles(request, &found);
    EXPECT_TRUE(catalog.catalog()->field(CatalogField::DiskId).isNull());
    EXPECT_TRUE(soCopyDeviceIDString(table.path("stick")).isNull());
}

TEST_F(ExistingCatalogs, CauseAQuestion)
{
    const CatalogOnList catalog("NO NAME", blockOf(0));
    // Collects isExact, which has no value if it can't be told: 5000 free bytes as in the catalog
    // give true, 4000 give false, and a total size of 0 gives nothing.
    std::vector<std::optional<bool>> exact;
    DuplicateAnswer answer = DuplicateAnswer::UpdateExisting;
    const Installed<AnsweredQuestions> people;
    people->onDuplicate = [&](const DuplicateQuestion &question) {
        EXPECT_EQ(question.catalog, catalog.id);
        EXPECT_EQ(question.folder, table.path("stick"));
        EXPECT_TRUE(question.canEject);
        exact.push_back(question.isExact);
        return answer;
    };
    catSettingsBlock request = requestFor("stick");
    request.duplicateMode = DuplicateMode::Ask;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::UpdateExisting);
    EXPECT_EQ(found, catalog.id);

    request.volumeInfo.availableCapacity = 4000;
    answer = DuplicateAnswer::MakeNew;
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::MakeNew);
    request.volumeInfo.totalCapacity = 0; // the server doesn't say how large it is
    EXPECT_EQ(caCheckDoubles(request, &found), DuplicateAnswer::MakeNew);
    EXPECT_EQ(exact, (std::vector<std::optional<bool>>{true, false, {}}));
}
