/*
 * Tests the engines that give pictures their tags, all through the one shared
 * QSRSceneDetectorEngine. The built-in engine is tried on real photos, then a tiny engine is
 * installed from a folder, made active and fed plain colors to provoke good, failed and invalid
 * results. Because the active engine is shared state, a test that changes it has to change it
 * back.
 */
#include "core/base/datafolders.h"
#include "core/base/notifications.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "support/alertanswers.h"
#include "vision/photos.h"

static QSRSceneDetectorEngine &host()
{
    return QSRSceneDetectorEngine::sharedController();
}

static QImage filled(Qt::GlobalColor color)
{
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(color);
    return picture;
}

TEST(Tagging, TheBuiltInEngineRecognizesEightyThings)
{
    EXPECT_EQ(host().displayNameOfActiveEngine(), "AI Engine 1.3 by Tavrolind");
    EXPECT_EQ(host().listOfSupportedTags().size(), 80);
    EXPECT_EQ(host().sizeNeededForPixBuffers(), QSizeF(224, 224));
    EXPECT_EQ(host().topTagNamesForImage(photo("astronaut.png"), 10).value(0), "person");
    EXPECT_FALSE(host().tagsForImage(photo("rocket.jpg"))->contains("person"));
}

TEST(Tagging, AnEngineIsAddedOnlyIfPeopleAgree)
{
    QTemporaryDir elsewhere;
    const QString bundle = elsewhere.filePath("Light Meter.Augurelle");
    const QString library = QCoreApplication::applicationDirPath() + "/../tests/tiny_engine.so";
    ASSERT_TRUE(QDir().mkpath(bundle));
    EXPECT_FALSE(host().isEngine(bundle));
    // The link stays in the folder when the real copy joins it below, so one real library is
    // enough for an engine.
    ASSERT_TRUE(QFile::link(library, bundle + "/link.so"));
    EXPECT_FALSE(host().isEngine(bundle)) << "a copied link could be broken";
    ASSERT_TRUE(QFile::copy(library, bundle + "/meter.so"));
    EXPECT_TRUE(host().isEngine(bundle));
    const QString installed = copyPluginsFolderPath() + "/Light Meter.Augurelle";

    QString pressed = "Cancel";
    // Holds pressed by reference, so the same answers serve both attempts: first Cancel, then Add.
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        EXPECT_EQ(alert.buttons.value(0), "Cancel");
        return AlertAnswer::FirstButton + int(alert.buttons.indexOf(pressed));
    });
    EXPECT_FALSE(host().addEngineFrom(bundle));
    // After Cancel nothing may be left in the plugins folder.
    EXPECT_FALSE(QFileInfo::exists(installed));

    pressed = "Add";
    int news = 0;
    QObject observer;
    Notifications::center().observe(Notify::TaggingEnginesChanged, &observer, [&] { ++news; });
    EXPECT_TRUE(host().addEngineFrom(bundle));
    EXPECT_EQ(news, 1);
    const auto engines = host().engines();
    ASSERT_EQ(engines.size(), 2);
    EXPECT_EQ(engines[0].name, "Light Meter");
    EXPECT_EQ(engines[0].version, 3);
    EXPECT_EQ(engines[0].numberOfTags, 2);
    // Adding an engine doesn't make it active: the new one is at 0, and the one at 1 is still in
    // use.
    EXPECT_TRUE(engines[1].isActive);

    host().makeActive(engines[0].id);
    EXPECT_EQ(host().topTagNamesForImage(filled(Qt::black), 10), QStringList("dark"));
    // A failure doesn't count as a picture without tags, and invalid results don't reach the catalog.
    EXPECT_EQ(host().tagsForImage(filled(Qt::red)), std::nullopt);
    EXPECT_EQ(host().tagsForImage(filled(Qt::green)), std::nullopt);
    EXPECT_EQ(host().tagsForImage(filled(Qt::blue)), (PictureTags{{"blue light", 1.f}}));
    EXPECT_TRUE(host().canRun());
    qputenv("LIGHT_METER_IS_BROKEN", "1");
    EXPECT_FALSE(host().canRun());
    // The variable belongs to the whole process and would affect later tests.
    qunsetenv("LIGHT_METER_IS_BROKEN");

    host().makeActive(engines[1].id);
}

TEST(Tagging, OnlyTheSixMostLikelyTagsCount)
{
    const PictureTags tags{
        {"a", .9f}, {"b", .8f}, {"c", .7f}, {"d", .6f}, {"e", .5f}, {"hot dog", .4f}, {"horse", .3f}};
    // "hot dog" is the sixth tag and matches by one of its words, whatever the case. At 0.45 its
    // 0.4 is too low, and "horse" is seventh, so even a minimum of 0 doesn't help it.
    EXPECT_TRUE(QSRSceneDetectorEngine::autoTags(tags, "Dog", .4));
    EXPECT_FALSE(QSRSceneDetectorEngine::autoTags(tags, "dog", .45));
    EXPECT_FALSE(QSRSceneDetectorEngine::autoTags(tags, "horse", 0));
}
