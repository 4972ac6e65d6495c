/*
 * Writes settings files into temporary folders, loads them with dbSettingsLoadSettings and asks
 * the shared databaseSettings() which names are ignored or accepted. Loading replaces the shared
 * settings, while a copy taken earlier keeps its answers. One test loads from a server that hangs
 * and checks that the settings still arrive later, and the last one asks a DatabaseSettings into
 * which nothing was loaded.
 */
#include "cataloging/request/databasesettings.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/formats/propertylist.h"
#include "platform/files/hangingservers.h"
#include "support/hangingserver.h"
#include "support/volumetable.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

TEST(DatabaseSettings, SayWhatIsIgnored)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("DatabaseSettings.xml"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    // The text suffixes mix a string with a number, and "a.log" is expected not to count as text
    // below: a damaged list isn't used in part.
    file.write(writePropertyList(
        QVariantMap{
            {"pmrIgnoreFolders", QStringList{"node_modules", "Caf\u00e9"}},
            {"pmrIgnoreMetadataFolderSuffixes", QStringList{".photoslibrary", ""}},
            {"pmrIgnoreMetadataFileSuffixes", QStringList{".iso"}},
            {"ignoreFileWithSuffixes", QStringList{".tmp"}},
            {"possibleSequenceFileSuffixes", QStringList{".png"}},
            {"quicklookThumbailFileSuffixes", QStringList{".sketch"}},
            {"textFileSuffixes", QVariantList{".log", 7}}, // damaged
            {"somebodyElses", 1},
        },
        false));
    file.close();
    dbSettingsLoadSettings(folder.path());

    const DatabaseSettings settings = databaseSettings();
    using Test = bool (DatabaseSettings::*)(const QString &) const;
    const Test ignoresFolder = &DatabaseSettings::dbSettingsIgnoreFolder;
    // Case doesn't matter, so "node_modules" covers "Node_Modules", but not "node_modules_old", as
    // a folder's name has to match as a whole. A suffix has to end the name: ".tmp" covers "a.TMP"
    // and not "a.tmpl".
    const struct {
        Test test;
        const char *name;
        bool answer;
    } cases[] = {
        {ignoresFolder, "Node_Modules", true},
        {ignoresFolder, "node_modules_old", false},
        {ignoresFolder, "Cafe\u0301", true}, // as a Mac stores "é"
        {ignoresFolder, "Mine.PhotosLibrary", true},
        {ignoresFolder, "Mine", false},
        {&DatabaseSettings::dbSettingsIgnoreFileNamed, "a.TMP", true},
        {&DatabaseSettings::dbSettingsIgnoreFileNamed, "a.tmpl", false},
        {&DatabaseSettings::dbSettingsIgnoreMetadataFileName, "disc.ISO", true},
        {&DatabaseSettings::dbSettingsCanBeSequenceName, "1.png", true},
        {&DatabaseSettings::dbSettingsCanBeSequenceName, "1.jpg", false},
        {&DatabaseSettings::dbSettingsCanQuickLook, "a.sketch", true},
        {&DatabaseSettings::dbSettingsIsTextFile, "a.log", false},
    };
    for (const auto &[test, name, answer] : cases)
        EXPECT_EQ((settings.*test)(name), answer) << name;

    // Loading from a folder without the file must clear what was loaded before.
    ASSERT_TRUE(file.remove());
    dbSettingsLoadSettings(folder.path());
    EXPECT_FALSE(databaseSettings().dbSettingsIgnoreFolder("node_modules"));
    EXPECT_TRUE(settings.dbSettingsIgnoreFolder("node_modules")); // a running job keeps its settings
}

TEST(DatabaseSettings, ArriveLaterIfPeopleStopWaitingForTheServer)
{
    const VolumeTable table;
    table.makeFolder("share");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/share", "network": true}])"));
    DatabaseSettings settings;
    settings.ignoredFolders = {"node_modules"};
    ASSERT_EQ(dbSettingsWrite(table.path("share"), settings), 0);
    HangingServer server;
    platform::neverWait();
    QObject timers;
    // Gives up waiting after 0.1 seconds. It has to be set up before the load, which keeps this
    // thread busy until then.
    RunLoop::after(
        0.1, &timers, [] { VXModalProgress::sharedProgress().cancelTheProgress(); }, RunLoop::During::Always);
    dbSettingsLoadSettings(table.path("share"));
    platform::neverWait(false);
    const auto areThere = [] { return databaseSettings().dbSettingsIgnoreFolder("node_modules"); };
    EXPECT_FALSE(areThere());
    // The load goes on after the cancel, and its result is taken over once the server answers;
    // qWaitFor keeps events running for that.
    server.answerAgain();
    EXPECT_TRUE(QTest::qWaitFor(areThere));
}

TEST(DatabaseSettings, RecognizePictureSequencesByDefault)
{
    const DatabaseSettings settings;
    for (const char *name : {"shot0001.dpx", "shot0001.DPX", "1.jpg"})
        EXPECT_TRUE(settings.dbSettingsCanBeSequenceName(name)) << name;
    // "DPX" is accepted and "Jpg" is not, so the defaults don't simply ignore case. A bare "dpx"
    // has no suffix.
    for (const char *name : {"1.Jpg", "1.png", "dpx"})
        EXPECT_FALSE(settings.dbSettingsCanBeSequenceName(name)) << name;
}
