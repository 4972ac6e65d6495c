/*
 * Checks that the pop-up menu, the button and the stored selection of a search scope stay in step,
 * using the real widget and a small library of two catalogs. The dialog for choosing catalogs is
 * replaced with an object that records what it was offered and returns a prepared answer at once.
 * Tests set that answer first, then trigger the dialog with a click or a validity check.
 */
#include "search/windows/searchscope.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/storedcatalogs.h"
#include "catalog/library/catalogactions.h"
#include "controls/dialogs/catalogchoice.h"

#include <QComboBox>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

namespace {
struct Selector : CatalogSelector {
    std::optional<ItemList> displayCatSelection(QWidget *, const CatalogChoice &choice) override
    {
        offered = namesOf(choice.selected).join(' ').toStdString();
        ++openings;
        return answer;
    }
    // Empty unless a test sets it, which has the effect of canceling the dialog.
    std::optional<ItemList> answer;
    std::string offered;
    int openings = 0;
};

class Scope : public testing::Test {
protected:
    std::string title() const { return popUp->currentText().toStdString(); }

    SampleLibrary library;
    const ItemRef box = library.addFolder("Box");
    const ItemRef disk = library.add("Disk", {{"file"}}), tape = library.add("Tape", {{"file"}}, box);
    Installed<Selector> selector;
    SearchScope scope{SearchScope::Offers::CatalogsThemselvesToo};
    QComboBox *const popUp = scope.findChild<QComboBox *>();
    QPushButton *const button = scope.findChild<QPushButton *>();
};
}

TEST_F(Scope, OffersEverySource)
{
    for (int source = 0; source <= FindSource::Label1 + 14; ++source) {
        // Position 3 holds no source, so both getters must fall back to 0 there.
        const bool isSource = source != 3;
        scope.setSource(qint16(source));
        EXPECT_EQ(scope.source(), isSource ? source : 0);
        EXPECT_EQ(scope.position(), isSource ? source : 0);
        EXPECT_EQ(button->isVisibleTo(&scope), source == FindSource::CurrentSelection);
    }
    SearchScope ofDuplicates(SearchScope::Offers::CatalogContents);
    ofDuplicates.setPosition(3);
    EXPECT_EQ(ofDuplicates.source(), FindSource::NoLabel);
    EXPECT_TRUE(scope.isValid());
    EXPECT_EQ(selector->openings, 0);
}

TEST_F(Scope, AsksForCatalogsIfNoneAreSelected)
{
    scope.setSource(FindSource::CurrentSelection);
    EXPECT_EQ(title(), "Selected catalogs (0)");
    // With no catalog selected, the check itself opens the dialog. The answer is still empty, so
    // the scope stays invalid.
    EXPECT_FALSE(scope.isValid());
    EXPECT_EQ(selector->openings, 1);

    selector->answer = ItemList{box, disk};
    button->click();
    EXPECT_EQ(title(), "Selected catalogs (2)");
    // A chosen folder is replaced with the catalogs in it: {box, disk} becomes tape and disk,
    // hence the count of 2.
    EXPECT_EQ(scope.catalogs(), (std::vector{tape->itemID(), disk->itemID()}));
    EXPECT_TRUE(scope.isValid());

    selector->answer.reset(); // canceled
    button->click();
    EXPECT_EQ(selector->offered, "Tape Disk");
    EXPECT_EQ(title(), "Selected catalogs (2)");
    scope.setSource(FindSource::All);
    EXPECT_EQ(popUp->itemText(1).toStdString(), "Selected catalogs");
}

TEST_F(Scope, KeepsCatalogsOfOtherLibrariesUntilPeopleChoose)
{
    // Only the first identifier belongs to a catalog in this library, so the title counts 1.
    // Canceling keeps both; confirming a choice replaces the whole list.
    const QStringList stored = uuidsOfCatalogs({disk}) << "11111111-2222-3333-4444-555555555555";
    scope.setSelectedCatalogs(stored);
    scope.setSource(FindSource::CurrentSelection);
    EXPECT_EQ(title(), "Selected catalogs (1)");
    button->click();
    EXPECT_EQ(scope.selectedCatalogs(), stored);
    selector->answer = ItemList{disk};
    button->click();
    EXPECT_EQ(scope.selectedCatalogs(), stored.first(1));
}

TEST_F(Scope, PreferencesIgnoreDeletedCatalogs)
{
    const Pref<QStringList> pref("testCatalogs");
    EXPECT_TRUE(loadCatalogListFromKey(pref).isEmpty());
    saveCatalogList({disk, box}, pref);
    EXPECT_EQ(namesOf(loadCatalogListFromKey(pref)), (QStringList{"Disk", "Tape"}));
    disk->pleaseDelete().ignore("the next line tells");
    EXPECT_EQ(namesOf(loadCatalogListFromKey(pref)), QStringList("Tape"));
    // The test expects to start without a stored list, so it must not leave one behind.
    pref.reset();
}
