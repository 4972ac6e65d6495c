/*
 * Checks how cataloging options travel between the settings block, the views that show them, the
 * saved defaults and a run. The pane saves a change at once, while the dialogs apply to one run,
 * to the stored settings of one catalog or, on request, to the defaults. Tests click controls by
 * their titles and then read the outcome from the preferences, an encoded block or the paths in a
 * catalog.
 */
#include "cataloging/windows/catalogingsettings.h"

#include "catalog/library/catalogdata.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/windows/catalogingoptions.h"
#include "cataloging/windows/catalogingwindows.h"
#include "cataloging/workbench/workbench.h"
#include "platform/volumes/volumes.h"
#include "support/dialogs.h"

#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QSettings>
#include <QTest>

namespace {
using OptionsView = CatalogingPreferencesController;

class OptionsOfRuns : public testing::Test {
protected:
    OptionsOfRuns()
    {
        setupCatalogingPrefs(m_before);
        bench.write(".hidden");
        bench.write("top/deep/file");
    }
    // Tests change the saved defaults, which outlast them, so those read in the constructor are
    // written back here, while bench still exists.
    ~OptionsOfRuns() override { saveCatSettingsToDefaults(m_before); }

    // setCurrentText does nothing for an unknown entry, hence the check before it. It also does
    // not emit activated, the signal of a choice made by a person, so that is sent by hand.
    static void choose(const QWidget &window, const QString &menuName, const QString &entry)
    {
        auto &menu = control<QComboBox>(window, menuName);
        ASSERT_GE(menu.findText(entry), 0);
        menu.setCurrentText(entry);
        Q_EMIT menu.activated(menu.currentIndex());
    }
    static bool runPreset(const QWidget &toolsButton, const QString &title)
    {
        for (QAction *action : toolsButton.findChild<QMenu *>()->actions()) {
            if (action->text() == title)
                return action->trigger(), true;
        }
        return false;
    }
    CatalogRef catalogOfEndedRun() { return CatalogList::singleton().find(bench.waitForEnd().catalog); }

    Workbench bench;
    const Installed<QuestionsInWindows> windows;

private:
    catSettingsBlock m_before;
};
}

TEST_F(OptionsOfRuns, PaneChangesTheNextRunAndTheSettingsFile)
{
    OptionsView pane(OptionsView::Use::Preferences);
    control(pane, "Hidden files and folders").click();
    choose(pane, "Folder levels to read", "1 level");
    choose(pane, "Size of video thumbnails", "2 × 2 frames");
    // With one level, the contents of top are read but not those of deep: top/deep/ is listed and
    // top/deep/file is not.
    EXPECT_EQ(pathsOf(bench.catalog()), QStringList({".hidden", "top/", "top/deep/"}));

    const QSettings file(
        qEnvironmentVariable("XDG_CONFIG_HOME") + "/Tavrolind/Tavrolind.ini", QSettings::IniFormat);
    EXPECT_EQ(file.value("catalogDepth").toInt(), 1);
    // One menu entry sets two values: 2 × 2 frames means the size 1024 together with the contact
    // sheet.
    EXPECT_EQ(file.value("catalogNewThumbVideoSize").toInt(), 1024);
    EXPECT_TRUE(Prefs::catalogVideoContactSheet.get());
    EXPECT_FALSE(findControl(pane, "Recreate all photo thumbnails"));

    control(pane, "Extended format").click();
    EXPECT_TRUE(control(pane, "Extended format").isChecked());
    EXPECT_EQ(bench.alerts.size(), 1);
}

TEST_F(OptionsOfRuns, MenusAcceptOnlyValuesTheyCanShow)
{
    // A value that a menu lacks becomes another entry: size 300 turns into 128, and 7 seconds and
    // depth 4 turn into 0. With a contact sheet the video size becomes 1024 while photos keep 640.
    // With the media off, sizes and seconds are saved as 0, but the sheet and the depth stay.
    const struct {
        bool isOn;
        quint32 size, sheet, seconds, depth;
        const char *saved;
    } cases[] = {
        {true, 4096, 0, 30, 10, "4096 4096 0 30 10"},
        {true, 300, 0, 7, 4, "128 128 0 0 0"},
        {true, 640, 1, 5, 3, "640 1024 1 5 3"},
        {false, 640, 1, 5, 2, "0 0 1 0 2"},
    };
    OptionsView view(OptionsView::Use::NewCatalog);
    for (const auto &[isOn, size, sheet, seconds, depth, saved] : cases) {
        catSettingsBlock s;
        s.photoMeta = s.videoMeta = s.audioMeta = isOn;
        s.photoThumbSize = s.videoThumbSize = size;
        s.videoContactSheet = sheet;
        s.audioPreviewSeconds = seconds;
        s.depth = depth;
        view.setupFromSettings(s);
        EXPECT_EQ(control<QComboBox>(view, "Length of audio previews").isEnabled(), isOn);
        view.saveToSettings(s);
        EXPECT_EQ(QString::asprintf("%u %u %u %u %u", s.photoThumbSize, s.videoThumbSize, s.videoContactSheet,
                      s.audioPreviewSeconds, s.depth),
            saved);
    }
}

TEST_F(OptionsOfRuns, PresetsChangeOnlyTheirOwnSettings)
{
    OptionsView view(OptionsView::Use::NewCatalog);
    const std::unique_ptr<QWidget> tools(view.makeToolsButton());
    // The values in the order in which catalogs store them: media, depth and extras, archives, ignored items.
    const std::pair<const char *, const char *> steps[] = {
        {"Most Complete", "1 640 1 640 1 30 1 1 0 1 1 1 1 1 1 1 1 0 0 0 0 0 0"},
        {"List No Archives", "1 640 1 640 1 30 1 1 0 1 1 1 0 0 0 0 0 0 0 0 0 0 0"},
        {"Ignore All", "1 640 1 640 1 30 1 1 0 1 1 1 0 0 0 0 0 1 1 1 1 0 0"},
        {"Fastest: Names Only", "0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 1 1 1 1 0 0"},
        {"List All Archives", "0 0 0 0 0 0 0 0 0 0 0 0 1 1 1 1 1 1 1 1 1 0 0"},
        {"Ignore Nothing", "0 0 0 0 0 0 0 0 0 0 0 0 1 1 1 1 1 0 0 0 0 0 0"},
        {"Use the Defaults", "1 640 1 640 1 0 0 0 0 0 0 0 0 0 0 0 0 1 1 1 0 0 0"},
    };
    for (const auto &[preset, expected] : steps) {
        ASSERT_TRUE(runPreset(*tools, preset));
        catSettingsBlock settings;
        view.saveToSettings(settings);
        const QByteArray pairs = settings.encode();
        QStringList values;
        // The block is a row of four-byte groups whose last two bytes are a value, low byte first:
        // 128 and 2 give 128 + 256 * 2 = 640. Without the cast to quint8, a char with the bits of
        // 128 could count as -128.
        for (qsizetype at = 2; at < pairs.size(); at += 4)
            values << QString::number(quint8(pairs[at]) + 256 * quint8(pairs[at + 1]));
        EXPECT_EQ(values.join(' '), expected) << preset;
    }
    OptionsView pane(OptionsView::Use::Preferences);
    EXPECT_FALSE(runPreset(*std::unique_ptr<QWidget>(pane.makeToolsButton()), "Use the Defaults"));
}

TEST_F(OptionsOfRuns, DialogChangesOneRunOrTheDefaults)
{
    bench.prefer("catalogAskSettings", true);
    OptionsView pane(OptionsView::Use::Preferences);
    // Cancel has to win over the box that saves defaults: the check of catalogIgnoreInvisibles
    // after the next run would notice a change made here.
    inNextDialog([](QWidget &dialog) {
        control(dialog, "Hidden files and folders").click();
        control(dialog, "Save these settings as the defaults").click();
        control(dialog, "Cancel").click();
    });
    EXPECT_EQ(doCatalog(bench.path(), 0), Result::Cancelled);

    inNextDialog([](QWidget &dialog) {
        EXPECT_FALSE(control(dialog, "Eject afterwards").isEnabled());
        EXPECT_FALSE(findControl(dialog, "Recreate all photo thumbnails"));
        control(dialog, "Hidden files and folders").click();
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    ASSERT_EQ(doCatalog(bench.path(), 0, true), 0);
    const CatalogRef catalog = catalogOfEndedRun();
    EXPECT_TRUE(pathsOf(catalog).contains(".hidden"));
    EXPECT_TRUE(Prefs::catalogIgnoreInvisibles.get());

    bench.mount(R"(, "ejectable": true)");
    inNextDialog([](QWidget &dialog) {
        EXPECT_TRUE(findControl(dialog, "Recreate all photo thumbnails"));
        EXPECT_FALSE(findControl(dialog, "Extended format"));
        control(dialog, "Eject afterwards").click();
        control(dialog, "Save these settings as the defaults").click();
        control(dialog, "OK").click();
    });
    EXPECT_EQ(bench.update(catalog, false).result, 0);
    EXPECT_TRUE(QTest::qWaitFor([] { return platform::mountedVolumes().isEmpty(); }, 60'000));
    // Hidden files were not clicked in the last dialog. The update begins with the catalog's own
    // settings, which list them, and saving those as the defaults turns the ignoring off.
    EXPECT_FALSE(Prefs::catalogIgnoreInvisibles.get());
    EXPECT_FALSE(control(pane, "Hidden files and folders").isChecked());
    control(pane, "Fonts").click(); // the pane still saves changes
    EXPECT_TRUE(Prefs::catalogFonts.get());
}

TEST_F(OptionsOfRuns, StoredSettingsChangeTheNextUpdateAfterARestart)
{
    const CatalogRef catalog = bench.catalog();
    // The file name identifies the catalog after the database is reopened, when its ID is looked
    // up anew.
    const QString fileName = QFileInfo(catalog->path()).fileName();
    // Both rounds click the same box. If the canceled round had stored its change, the second
    // click would undo it and .hidden would be missing from the update.
    for (const char *answer : {"Cancel", "OK"}) {
        inNextDialog([answer](QWidget &dialog) {
            for (const char *absent :
                {"Recreate all photo thumbnails", "Eject afterwards", "Extended format"})
                EXPECT_FALSE(findControl(dialog, absent)) << absent;
            control(dialog, "Hidden files and folders").click();
            control(dialog, answer).click();
        });
        editSavedCatalogingPreferencesForCatalog(catalog->id());
    }
    EXPECT_TRUE(Prefs::catalogIgnoreInvisibles.get());
    bench.database.quit();
    bench.database.open();
    const CatalogRef again = CatalogList::singleton().find(bench.database.id(fileName));
    ASSERT_EQ(bench.update(again).result, 0);
    EXPECT_TRUE(pathsOf(again).contains(".hidden"));
}
