#include "online/windows/positions/placefinder.h"

#include "catalog/changes/itemchange.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/items/itemplace.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/locationdialog.h"
#include "online/places/placesengine.h"
#include "online/services/onlineprefs.h"
#include "support/dialogs.h"
#include "support/standinserver.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
class PlaceFinder : public testing::Test {
protected:
    PlaceFinder()
    {
        place("a.jpg", {.latitude = 52, .longitude = 13});
        // A degree of latitude is about 111.2 km, so 0.004 degrees are 445 m, inside the 500 m of
        // the test, and 0.01 degrees are beyond it.
        place("near.jpg", {.latitude = 52.004, .longitude = 13}); // 445 m
        place("far.jpg", {.latitude = 52.01, .longitude = 13}); // 1.1 km
        Prefs::nominatimAddress.set(service.address());
        tool->writes.clear();
    }
    void place(const QString &name, const ExifPosition &position)
    {
        ItemChange change;
        change.position = position;
        EXPECT_EQ(changeItem(*disk.at(name), change), 0);
    }
    QStringList namesOf(const QString &name) const
    {
        // This is also the order of the finder's fields 0 to 3.
        const GeotagText place = placeOfItem(*disk.at(name));
        return {place.location, place.city, place.state, place.country};
    }
    static QPushButton *writeButton(const QDialog &dialog)
    {
        return static_cast<QPushButton *>(dialog.findChild<QDialogButtonBox *>()->buttons().first());
    }
    // The dialog that opens after the finder.
    static void acceptQuestion()
    {
        // This is first called while the finder is still open, so it looks again after 5 ms until
        // the active dialog is the one it waits for.
        if (auto *question = dynamic_cast<LocationDialog *>(QApplication::activeModalWidget()))
            question->accept();
        else
            QTimer::singleShot(5, qApp, acceptQuestion);
    }
    static QLineEdit *field(const QDialog &dialog, int number)
    {
        return dialog.findChildren<QLineEdit *>().value(number);
    }

    SampleLibrary library;
    SampleVolume disk{library, {{"a.jpg"}, {"far.jpg"}, {"near.jpg"}, {"nowhere.jpg"}}};
    const Installed<NotedWrites> tool;
    AnsweredAlerts people;
    // The road contains an escaped "&" that has to be decoded, and it is joined with the number to
    // "Main & Sons 7". There is no state, so field 2 can show that typed text survives.
    QByteArray reply =
        "<reversegeocode><addressparts><road>Main &amp; Sons</road><house_number>7</house_number>"
        "<town>Burg</town><country>Germany</country></addressparts></reversegeocode>";
    // The reply is read at the time of a request, so a test can replace it before it opens a
    // finder.
    StandInServer service{[this](const QByteArray &) { return StandInServer::page(reply); }};
};
}

TEST_F(PlaceFinder, SetsThePlaceOfThePhotoAndOfThoseWithinTheDistance)
{
    inNextDialog([](QWidget &dialog) {
        auto *finder = static_cast<QSRPlaceFinder *>(&dialog);
        EXPECT_FALSE(writeButton(*finder)->isEnabled()) << "there is nothing to write yet";
        QTest::keyClicks(field(*finder, 2), "Typed");
        // The country stays empty until the answer is there, which makes it the sign to wait for.
        ASSERT_TRUE(QTest::qWaitFor([&] { return !field(*finder, 3)->text().isEmpty(); }, 30'000));
        EXPECT_EQ(field(*finder, 0)->text(), "Main & Sons 7");
        EXPECT_EQ(field(*finder, 2)->text(), "Typed") << "an answer doesn't remove values";
        for (QCheckBox *box : finder->findChildren<QCheckBox *>())
            box->setChecked(true);
        // The polling has to start before accept(), as the question may open during that call and
        // hold it up until it is answered.
        acceptQuestion();
        finder->accept();
    });
    showPlaceFinderForItem(disk.at("a.jpg"));

    const auto named = ElementsAre("Main & Sons 7", "Burg", "Typed", "Germany");
    EXPECT_THAT(namesOf("a.jpg"), named);
    EXPECT_THAT(namesOf("near.jpg"), named);
    EXPECT_EQ(tool->writes.size(), 2) << "the others are more than 500 m away or have no position";
    EXPECT_NEAR(disk.at("near.jpg")->geotag()->latitude, 52.004, 1e-6);
    // The place also goes into the shared list, once and not once per photo.
    ASSERT_EQ(TavPlacesEngine::singleton().placesList().size(), 1);
    EXPECT_EQ(TavPlacesEngine::singleton().placesList()[0].city, "Burg");
    EXPECT_TRUE(people.shown.isEmpty());
}

TEST_F(PlaceFinder, StaysOpenIfTheFileCannotBeWritten)
{
    reply = "<html>busy</html>";
    // This country is there before the finder opens and has to survive when the city is written.
    ItemChange change;
    change.texts.insert(IptcText::Country, "Germany");
    EXPECT_EQ(changeItem(*disk.at("a.jpg"), change), 0);
    QSRPlaceFinder finder(disk.at("a.jpg"));
    finder.show();
    field(finder, 1)->setText("Burg");
    tool->answer.error = Result::WritePermission;
    writeButton(finder)->click();
    EXPECT_TRUE(finder.isVisible());
    EXPECT_EQ(people.shown.size(), 1);
    // The second click succeeds without any new typing, so the finder has kept the city after the
    // failure.
    tool->answer.error = 0;
    writeButton(finder)->click();
    EXPECT_FALSE(finder.isVisible());
    EXPECT_THAT(namesOf("a.jpg"), ElementsAre("", "Burg", "", "Germany"))
        << "empty fields don't change anything";
}
