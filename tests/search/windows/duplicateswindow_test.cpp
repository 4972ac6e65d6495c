/*
 * Operates the window for finding duplicates through its controls and reads the outcome from
 * chosenSearch(). The fixture makes two catalogs that share a file named "a", opens the window,
 * and resets the stored preferences afterwards so that one test's choices don't reach the next.
 * One test changes the settings, the other closes the window and runs the search.
 */
#include "search/windows/duplicateswindow.h"

#include "catalog/fixtures/samplelibrary.h"
#include "controls/commands/commands.h"
#include "core/preferences/pref.h"
#include "search/duplicates/duplicateitems.h"
#include "support/dialogs.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QTest>
#include <gtest/gtest.h>

namespace {
class DuplicatesWindow : public testing::Test {
protected:
    DuplicatesWindow() { window.showGUI(); }
    ~DuplicatesWindow() override
    {
        for (const char *key : {"findDupFilterSize", "findDupMinSize", "fDupCatSelIdx"})
            Pref<int>(key).reset();
        Pref<int>("findDuplicatesFileSizeUnitSelector").reset();
    }

    static void choose(QComboBox &popUp, int place)
    {
        // Setting the index in code doesn't emit activated, which Qt keeps for choices by the
        // user, so it is sent by hand.
        popUp.setCurrentIndex(place);
        Q_EMIT popUp.activated(place);
    }
    QComboBox &popUp(const QString &name) const { return control<QComboBox>(window, name); }

    // Members are built in this order, so the catalogs exist before the window is made, and the
    // window is destroyed before the library.
    SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"a"}, {"b"}}), tape = library.add("Tape", {{"a"}});
    QSRFindDuplicatesController window;
};
}

TEST_F(DuplicatesWindow, SearchesWithTheChosenSettings)
{
    dupSearchParamBlock what = window.chosenSearch();
    EXPECT_EQ(what.catalogs, (std::vector{disk->itemID(), tape->itemID()}));
    EXPECT_TRUE(what.sameSize && what.sameModificationDate && !what.sameCreationDate && !what.uniqueOnly);
    EXPECT_EQ(what.minSize, 0u);

    control(window, "Skip files smaller than").click();
    choose(popUp("Size unit"), 2);
    auto &size = control<QLineEdit>(window, "Skip files smaller than");
    // Selecting the old number first makes the typed one replace it. With the unit at place 2, 5.5
    // becomes 5'500'000 bytes, so the unit is a million.
    size.selectAll();
    QTest::keyClicks(&size, "5.5");
    choose(popUp("Compare by"), 2);
    choose(popUp("Kind of file"), 4);
    choose(popUp("Look for"), 1);
    window.setFocus();
    what = window.chosenSearch();
    EXPECT_EQ(what.minSize, 5'500'000u);
    EXPECT_EQ(what.key, DuplicateKey::Md5);
    EXPECT_EQ(what.fileKind, DuplicateKind::Media);
    EXPECT_TRUE(what.uniqueOnly);

    // Looking for folders overrides earlier choices: Md5 gives way to Name and Media to All,
    // although neither pop-up was touched.
    choose(popUp("Look for"), 3);
    EXPECT_FALSE(findControl<QComboBox>(window, "Kind of file"));
    EXPECT_FALSE(popUp("Compare by").isEnabled());
    what = window.chosenSearch();
    EXPECT_TRUE(what.foldersOnly && !what.uniqueOnly);
    EXPECT_EQ(what.key, DuplicateKey::Name);
    EXPECT_EQ(what.fileKind, DuplicateKind::All);
}

TEST_F(DuplicatesWindow, KeepsItsScopeAndClosesToSearch)
{
    choose(popUp("Where to search"), 3);
    window.close();
    // A second window has the scope chosen in the first, so it comes from the stored preference
    // and not from the window.
    EXPECT_EQ(QSRFindDuplicatesController().chosenSearch().catalogs.size(), 2u); // the two without a label
    choose(popUp("Where to search"), 0);
    window.showGUI();
    QObject program;
    bool showsMainWindow = false; // it lists the duplicates, but may be behind other windows
    Commands::offer(&program, "showMainWindow", [&] { showsMainWindow = true; });
    control(window, "Find").click();
    EXPECT_TRUE(showsMainWindow && !window.isVisible());
    // Only "a" is in both catalogs, so the finished list has one group. The search goes on after
    // the window has closed, and waiting keeps events running meanwhile.
    const auto isDone = [] { return DuplicateItems::singleton().root()->subNodes().size() == 1; };
    EXPECT_TRUE(QTest::qWaitFor(isDone, 30'000));
}
