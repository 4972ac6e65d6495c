/*
 * Tests the two tagging windows by typing and clicking in them as people do. The first searches
 * the catalog of the selected files for a tag and must leave other catalogs alone. The second
 * lists the engines, must notice one that is added while it is open, and changes the active engine
 * of the shared controller at a click.
 */
#include "core/base/datafolders.h"
#include "mediatools/pictures.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "mediatools/windows/engineselector.h"
#include "mediatools/windows/tagsearcher.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"
#include "vision/photos.h"

#include <QLineEdit>
#include <QTest>

TEST(TagSearcher, FindsATagInTheCatalogOfTheSelectedFile)
{
    SampleLibrary library;
    initFindEngine();
    const quint32 disk =
        addPictures(library, "Disk", {{"a.png", photo("astronaut.png")}, {"b.png", photo("coffee.png")}});
    // The same astronaut in another catalog: c.png would be a hit if the search went beyond the
    // selected files' catalog.
    addPictures(library, "Other", {{"c.png", photo("astronaut.png")}});
    QSRAITagSearcher::showTagSearcherForCatalogs(
        {VextalItem::itemWithCatItem(disk, 2), VextalItem::itemWithCatItem(disk, 1)});
    QWidget *window = nullptr;
    for (QWidget *each : QApplication::topLevelWidgets())
        window = dynamic_cast<QSRAITagSearcher *>(each) ? each : window;
    // Key presses go to the focus widget below, which exists only once a window is active.
    ASSERT_TRUE(window && QTest::qWaitForWindowActive(window));
    QAbstractButton &find = control(*window, "Find");
    EXPECT_FALSE(find.isEnabled());
    QTest::keyClicks(QApplication::focusWidget(), "perso");
    EXPECT_TRUE(find.isEnabled());
    control(*window, "Add the photos to the album").click();
    EXPECT_FALSE(find.isEnabled()) << "it has no name yet";
    // Clears the option again, so that the missing album name no longer blocks the search.
    control(*window, "Add the photos to the album").click();

    find.click();
    EXPECT_FALSE(window->isVisible());
    // Read without waiting, so the search has to be complete when click() returns. The typed
    // "perso" is enough to match "person".
    EXPECT_EQ(namesOf(fdFoundItemsVextalItemList()), QStringList("a.png"));
    disposeFindEngine();
    dbFoundItemsDeleteAll();
}

TEST(TaggingEngines, CanBeChosenInTheirWindow)
{
    auto &host = QSRSceneDetectorEngine::sharedController();
    const QTemporaryDir elsewhere;
    const QString bundle = elsewhere.filePath("Light Meter.Augurelle");
    ASSERT_TRUE(QDir().mkpath(bundle));
    ASSERT_TRUE(QFile::copy(
        QCoreApplication::applicationDirPath() + "/../tests/tiny_engine.so", bundle + "/meter.so"));
    KVAutoKeywordsSelector window;
    // Shown before the engine is added, so its entry can only appear if the window updates itself.
    window.showGUI();
    const Installed<AlertAnswers> people(
        [](const Alert &alert) { return AlertAnswer::FirstButton + int(alert.buttons.indexOf("Add")); });
    ASSERT_TRUE(host.addEngineFrom(bundle));

    ASSERT_TRUE(QTest::qWaitFor([&] { return findControl(window, "Light Meter"); }, 60'000));
    const QString before = host.displayNameOfActiveEngine();
    EXPECT_TRUE(control(window, before).isChecked());
    control(window, "Light Meter").click();
    EXPECT_EQ(host.displayNameOfActiveEngine(), "Light Meter");
    EXPECT_FALSE(control(window, before).isChecked());
    // Leaves the shared controller as it was for the tests that follow.
    control(window, before).click();
    EXPECT_EQ(host.displayNameOfActiveEngine(), before);
}
