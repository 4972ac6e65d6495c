/*
 * Opens the settings windows, clicks and types in their controls, and then checks what reached the
 * preferences, the files on disk and the alerts. The fixture supplies a Workbench whose database
 * folder holds DatabaseSettings.xml, the file behind the ignore lists. Labels are first tested
 * without a window, as plain encoding and decoding. Two tests rewrite the ignore lists' file while
 * the editor is open, because Save has to merge the editor's changes with what the file contains
 * by then.
 */
#include "app/settings/expertwindow.h"
#include "app/settings/ignorelisteditor.h"
#include "app/settings/labelfile.h"
#include "app/settings/panes.h"
#include "app/settings/preferenceswindow.h"
#include "cataloging/request/databasesettings.h"
#include "cataloging/workbench/workbench.h"
#include "controls/dialogs/customalert.h"
#include "controls/look/appearance.h"
#include "controls/look/controlsprefs.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/preferences.h"
#include "support/chosenfolder.h"
#include "support/dialogs.h"
#include "support/filecontent.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QSpinBox>
#include <QTest>

namespace {
class SettingsWindows : public testing::Test {
protected:
    SettingsWindows()
    {
        VXPrefsManager::singleton().setupDefaults();
        bench.prefer("dbFolderPath", bench.database.path());
    }

    // Leaves the new entry in its text field without pressing Return, so a Save right after this
    // also tests that unfinished typing is taken over. The field is found as the last QLineEdit,
    // which is the one that the click has just created.
    static void addEntry(IgnoreListEditor &editor, const QString &text)
    {
        control(editor, "Add an entry").click();
        auto *field = editor.findChildren<QLineEdit *>().last();
        QTest::keyClick(field, Qt::Key_Backspace); // all of the proposed text is selected
        QTest::keyClicks(field, text);
    }
    QString listsPath() const { return bench.database.path("DatabaseSettings.xml"); }

    Workbench bench;
};
}

TEST(LabelFile, KeepsNamesAndEveryColorPart)
{
    // Color parts are fractions here and bytes in the file: 0.965 * 255 is 246.075, which is
    // written as 246.
    const LabelFile one{{{"R&D <new>", RgbColor{0.965, 1, 0}}}};
    EXPECT_EQ(one.encode().toStdString(),
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<labels>\n<lbl>\n<txt>R&D <new></txt>\n"
        "<rgb>246,255,0</rgb>\n</lbl>\n</labels>\n");
    // Every byte must survive the way to a fraction and back. A conversion that cuts off instead
    // of rounding could lose 1 on some of them.
    for (int part = 0; part <= 255; ++part) {
        const QByteArray bytes = one.encode().replace("246", QByteArray::number(part));
        ASSERT_EQ(LabelFile::decode(bytes).encode(), bytes);
    }
    // Parts out of range are clamped, so -5,300,255 becomes 0, 1, 1. A color with two parts counts
    // as none. A missing name stays distinct from an empty one.
    const LabelFile odd = LabelFile::decode("<labels><lbl><rgb>-5,300,255</rgb></lbl><lbl><txt></txt>"
                                            "<rgb>1,2</rgb></lbl></labels>");
    ASSERT_EQ(odd.labels.size(), 2);
    EXPECT_EQ(odd.labels[0].name, std::nullopt);
    EXPECT_EQ(odd.labels[0].color, (RgbColor{0, 1, 1}));
    EXPECT_EQ(odd.labels[1].name, "");
    EXPECT_EQ(odd.labels[1].color, std::nullopt);
    // The byte 0xff can't occur in UTF-8, so the whole file is refused and no label is taken from
    // it.
    EXPECT_TRUE(LabelFile::decode(one.encode().replace("new", "\xff")).labels.isEmpty());
}

TEST_F(SettingsWindows, LabelsChangeAtOnceAndTravelInAFile)
{
    VXPreferencesWindowContoller window;
    control(window, "Labels").click();
    EXPECT_EQ(window.windowTitle(), "Labels");
    int changes = 0;
    Notifications::center().observe(Notify::LabelsChanged, &window, [&] { ++changes; });
    auto &name = control<QLineEdit>(window, "Name of label 15");
    // Label 15 is "Silver" by default and the key is appended, which makes "Silvery". One key must
    // give one notification.
    QTest::keyClicks(&name, "y");
    EXPECT_EQ(changes, 1);
    const QString path = bench.path("labels.xml");
    saveLabelsToXML(path);
    control(window, "Restore Defaults").click();
    EXPECT_EQ(name.text(), "Silver");
    loadLabelsFromXML(path);
    EXPECT_EQ(name.text(), "Silvery");
    EXPECT_TRUE(bench.alerts.isEmpty());

    // Four attempts and four alerts: a folder that doesn't exist, a missing file, a foreign root
    // element and a list with a single label. That last one is still applied as far as it goes:
    // label 1 becomes "Urgent" and label 15 keeps its name.
    saveLabelsToXML(bench.path("nowhere/labels.xml"));
    loadLabelsFromXML(bench.path("missing.xml"));
    for (const char *content : {"<html/>", "<labels><lbl><txt>Urgent</txt></lbl></labels>"}) {
        bench.write("labels.xml", content);
        loadLabelsFromXML(path);
    }
    EXPECT_EQ(bench.alerts.size(), 4);
    EXPECT_EQ(prefGetLabelName(1) + prefGetLabelName(15), "UrgentSilvery");
    control(window, "Restore Defaults").click();
}

TEST_F(SettingsWindows, SchemeAndDatabaseFolderChangeAtOnce)
{
    VXPreferencesWindowContoller window;
    auto &scheme = control<QComboBox>(window, "Color scheme");
    // Typing a letter in a closed drop-down list chooses the entry that begins with it.
    QTest::keyClicks(&scheme, "D");
    EXPECT_TRUE(KVAppearance::singleton().useDarkMode());
    control(window, "Match the desktop's light or dark mode").click();
    EXPECT_FALSE(scheme.isEnabled());
    // The choice made before must come back once the desktop is no longer followed.
    control(window, "Match the desktop's light or dark mode").click();
    EXPECT_TRUE(KVAppearance::singleton().useDarkMode());
    QTest::keyClick(&scheme, Qt::Key_End);
    EXPECT_EQ(Prefs::colorScheme.get(), "Light");

    // The editor is already open when the database folder changes, so it has to drop the old lists
    // and load those of the new folder.
    IgnoreListEditor editor;
    editor.open();
    addEntry(editor, "of the old database");
    bench.write("other/DatabaseSettings.xml",
        writePropertyList(QVariantMap{{"pmrIgnoreFolders", QVariantList{"cache"}}}, false));
    const Installed<ChosenFolder> chosen(bench.path("other"));
    control(window, "Choose...").click();
    EXPECT_EQ(control<QLabel>(window, "Database folder").text(), bench.path("other"));
    // A count of 1 also proves that the entry of the old database is gone.
    auto &list = control<QListWidget>(editor, "Ignored folders");
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return list.count() == 1 && list.item(0)->text() == "cache"; }, 60'000));
}

TEST_F(SettingsWindows, ExpertButtonResetsEveryKey)
{
    // The values expected after the reset. Those above 1 are read as numbers below and the others
    // as flags, so a number whose reset value is 0 or 1 would not fit in here.
    const QMap<QString, int> reset = {{"catalogInternalMovieXMP", 0}, {"ignoreXMPThumbnails", 0},
        {"readProtectedDMG", 0}, {"catalogFolderIcons", 0}, {"catalogALLFolderIcons", 0},
        {"getBundlesSizes", 0}, {"readOpenMeta", 0}, {"IgnoreCatalogSets", 1}, {"JARisZIP", 0},
        {"catalogFileTypeCreator", 0}, {"ThumbnailQuality", 20}, {"MovieStillFrame", 10},
        {"numBytesForTextFiles", 256}, {"crashGuardTimeout", 60}, {"sortKeywords", 1},
        {"alwaysWriteSidecarXMP", 0}, {"CanCloseMainWindow", 0}, {"ignoreDiacriticals", 0}, {"KiloIs1000", 1},
        {"NoChangePlease", 0}, {"openWithOnlyLocalApps", 1}, {"copySidecarFiles", 1},
        {"exifWriteAllDates", 0}, {"writeXMPintoRAW", 0}};
    TavExpertPrefsController window;
    auto &timeOut = control<QSpinBox>(window, "Give up on a file after");
    // The window starts with 90 although the button sets 60: the reset values are not simply the
    // starting ones.
    EXPECT_EQ(timeOut.value(), 90);
    // Flipping the lowest bit makes each stored value differ from the expected one: 0 becomes 1,
    // 20 becomes 21.
    for (const auto &[key, value] : reset.toStdMap())
        bench.prefer(key, value ^ 1);
    control(window, "Restore Defaults").click();
    for (const auto &[key, value] : reset.toStdMap())
        EXPECT_EQ(value > 1 ? Pref<int>(key).get() : Pref<bool>(key, !value).get(), value) << qPrintable(key);
    EXPECT_EQ(timeOut.value(), 60);
    // The map has 20 flags, so at least three of them are reset without a check box of their own.
    EXPECT_EQ(window.findChildren<QCheckBox *>().size(), 17);
}

TEST_F(SettingsWindows, IgnoreListsChangeTheNextRunAndKeepForeignKeys)
{
    bench.write("cache/file");
    bench.write("kept.txt");
    IgnoreListEditor editor;
    editor.open();
    // An empty entry must vanish on saving: below, "Cache" is the whole list.
    addEntry(editor, "");
    addEntry(editor, "Cache"); // still being typed
    // Stands for another program that writes to the file while the editor is open. Its key has to
    // survive Save, which adds seven of its own to make eight.
    EXPECT_EQ(feSaveFile(listsPath(), writePropertyList(QVariantMap{{"other", "tool"}}, false)), 0);
    control(editor, "Save").click();
    EXPECT_FALSE(editor.isVisible());
    EXPECT_TRUE(bench.alerts.isEmpty());
    const QVariantMap file = readPropertyList(contentOf(listsPath())).toMap();
    EXPECT_EQ(file.size(), 8);
    EXPECT_EQ(file["pmrIgnoreFolders"].toStringList(), QStringList{"Cache"});
    // "Cache" also excludes the folder "cache", so case doesn't count.
    EXPECT_EQ(pathsOf(bench.catalog()), QStringList{"kept.txt"});

    editor.open();
    EXPECT_TRUE(editor.close());
    EXPECT_TRUE(bench.alerts.isEmpty()); // nothing has changed
    // The second button closes without saving, so the next round still finds one entry. The first
    // button saves the removal, and therefore has to come last.
    for (const int answer : {AlertAnswer::SecondButton, AlertAnswer::FirstButton}) {
        EXPECT_EQ(databaseSettings().ignoredFolders.size(), 1);
        editor.open();
        control<QListWidget>(editor, "Ignored folders").setCurrentRow(0);
        control(editor, "Remove the selected entry").click();
        bench.answer = answer;
        EXPECT_TRUE(editor.close());
    }
    EXPECT_TRUE(databaseSettings().ignoredFolders.isEmpty());
}

TEST_F(SettingsWindows, IgnoreListsThatCannotBeReadOrWrittenStay)
{
    // A file that ends in the middle of a key can't be merged with anything, so Save must leave
    // its bytes alone.
    EXPECT_EQ(feSaveFile(listsPath(), "<plist><dict><key>half"), 0);
    IgnoreListEditor editor;
    editor.open();
    addEntry(editor, "new");
    control(editor, "Save").click();
    EXPECT_EQ(bench.alerts.size(), 2);
    EXPECT_EQ(contentOf(listsPath()), "<plist><dict><key>half");

    const QVariantMap mended{{"pmrIgnoreFolders", QVariantList{"old"}}};
    EXPECT_EQ(feSaveFile(listsPath(), writePropertyList(mended, false)), 0);
    bench.isFull = true;
    // The failed Save keeps the window open, so the entry isn't lost and can be saved again when
    // there is room. The result is "old" from the file followed by "new" from the editor.
    control(editor, "Save").click();
    EXPECT_EQ(bench.alerts.size(), 3);
    EXPECT_TRUE(editor.isVisible());
    bench.isFull = false;
    control(editor, "Save").click();
    EXPECT_EQ(databaseSettings().ignoredFolders, QStringList({"old", "new"}));
}

// Anybody who shares the database folder could put a link there.
TEST_F(SettingsWindows, IgnoreListsAreNotSavedThroughALink)
{
    const QByteArray foreign = writePropertyList(QVariantMap{{"other", "tool"}}, false);
    bench.write("foreign.plist", foreign);
    // Save has to put a new file in place of the link; writing through it would change the linked
    // file.
    ASSERT_TRUE(QFile::link(bench.path("foreign.plist"), listsPath()));
    IgnoreListEditor editor;
    editor.open();
    addEntry(editor, "new");
    control(editor, "Save").click();
    EXPECT_EQ(contentOf(bench.path("foreign.plist")), foreign);
    EXPECT_EQ(databaseSettings().ignoredFolders, QStringList{"new"});
}

TEST_F(SettingsWindows, EscapeTwiceLosesNoEntryOfTheIgnoreLists)
{
    // Shows alerts as real dialogs, which can receive the Escape key.
    const Installed<AlertsInWindows> alerts;
    IgnoreListEditor editor;
    editor.open();
    addEntry(editor, "new");
    // Has to be arranged before the key is pressed, because the question blocks until it is
    // answered. The second Escape dismisses the question and must not close the editor too.
    inNextDialog([](QWidget &question) { QTest::keyClick(&question, Qt::Key_Escape); });
    QTest::keyClick(&editor, Qt::Key_Escape);
    ASSERT_TRUE(editor.isVisible());
    control(editor, "Save").click();
    EXPECT_EQ(databaseSettings().ignoredFolders, QStringList{"new"});
}
