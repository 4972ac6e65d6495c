/*
 * Checks that the field, the slider and the map of a distance stay in step, also beyond the range
 * of the slider.
 */
#include "online/windows/positions/distancemap.h"

#include "controls/maps/mapview.h"

#include <QLineEdit>
#include <QSlider>
#include <QTest>
#include <gtest/gtest.h>

TEST(DistanceMaps, FieldSliderAndCircleFollowEachOther)
{
    DistanceMap shown({.latitude = 52, .longitude = 13});
    shown.resize(500, 400);
    shown.show();
    auto *field = shown.findChild<QLineEdit *>();
    auto *slider = shown.findChild<QSlider *>();
    slider->setValue(700);
    EXPECT_EQ(field->text(), "700");

    const auto widthOfMap = [&] {
        TavMapView &map = shown.map();
        return map.positionAtPoint({double(map.width()), 0}).longitude
            - map.positionAtPoint({0, 0}).longitude;
    };
    const double near = widthOfMap();
    field->clear();
    QTest::keyClicks(field, "50000");
    EXPECT_EQ(shown.metres(), 50'000) << "beyond the slider";
    EXPECT_EQ(slider->value(), slider->maximum());
    // From 700 to 50,000 metres is a factor of about 71, so the visible width has to grow by far
    // more than 20 while the centre stays.
    EXPECT_GT(widthOfMap(), 20 * near);
    EXPECT_NEAR(shown.map().centerCoordinate().latitude, 52, 0.01);
}
