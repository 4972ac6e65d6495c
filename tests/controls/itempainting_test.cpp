/*
 * Checks the drawing helpers by painting into transparent images and reading the pixels back, and
 * the geometry and colour helpers by their results. The rating test ties drawing to clicking, so
 * that the two can't drift apart.
 */
#include "controls/look/directionwedge.h"
#include "controls/look/itempainting.h"

#include <QImage>
#include <QPainter>
#include <QSet>
#include <gtest/gtest.h>

TEST(ItemPainting, AClickChoosesTheStarPaintedThere)
{
    const QRectF rect(10, 0, ratingWidth(20), 20);
    QImage image(140, 20, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    drawRating(painter, 3, rect, Qt::red);
    painter.end();

    QSet<int> filled, faint;
    for (int x = 0; x < image.width(); ++x) {
        // Reads one row through the middle of the stars. Strong pixels belong to filled stars,
        // weak ones to empty stars or to smooth edges.
        const int alpha = qAlpha(image.pixel(x, 10));
        if (alpha > 0) {
            // Asks at the pixel's centre. The -1 exposes a strong pixel that no star claims.
            EXPECT_TRUE(rect.contains(x + 0.5, 10));
            (alpha > 128 ? filled : faint).insert(ratingAt(x + 0.5, rect).value_or(-1));
        }
    }
    EXPECT_EQ(filled, QSet<int>({1, 2, 3}));
    // Edges of filled stars can be faint too, so this can't be an exact comparison.
    EXPECT_TRUE(faint.contains(QSet<int>({4, 5})));
    EXPECT_EQ(ratingAt(9, rect), std::nullopt);
    EXPECT_EQ(ratingAt(rect.right() + 1, rect), std::nullopt);
}

TEST(ItemPainting, PicturesAreEnlargedOrReducedToFit)
{
    // Scaled by a third, the picture is 100 x 66 with the fraction dropped, and (100 - 66) / 2 =
    // 17 centres it at y = 27.
    EXPECT_EQ(imageRectForIconRect({10, 10, 100, 100}, {300, 200}), QRectF(10, 27, 100, 66));
    EXPECT_EQ(imageRectForIconRect({0, 0, 100, 50}, {1, 2}), QRectF(37.5, 0, 25, 50));
    // A picture without width must give an empty rectangle, not a division by zero.
    EXPECT_TRUE(imageRectForIconRect({0, 0, 100, 50}, {0, 2}).isEmpty());
}

TEST(ItemPainting, TextOnALabelIsReadable)
{
    EXPECT_EQ(textColorOnLabel(QColor(20, 40, 160)), Qt::white);
    EXPECT_EQ(textColorOnLabel(QColor(250, 220, 90)), Qt::black);
    EXPECT_FALSE(colorNeedsWhiteText({}));
}

TEST(DirectionWedge, PointsInTheDirectionOfThePhoto)
{
    // Degrees run clockwise from the top: 90 points right, 270 left. A longer focal length gives a
    // narrower wedge: (72, 74) is inside at 2 and outside at 50. At 180, the wedge ends between 40
    // and 48 pixels from the centre.
    const struct {
        double degrees;
        int focalLength;
        QPoint inside, outside;
    } cases[] = {
        {0, 0, {100, 60}, {100, 140}},
        {90, 0, {140, 100}, {60, 100}},
        {180, 50, {100, 140}, {100, 148}},
        {270, 2, {72, 74}, {100, 60}},
        {270, 50, {60, 100}, {72, 74}},
    };
    for (const auto &[degrees, focalLength, inside, outside] : cases) {
        QImage wedge(200, 200, QImage::Format_ARGB32_Premultiplied);
        wedge.fill(Qt::transparent);
        QPainter painter(&wedge);
        paintDirectionWedge(painter, {100, 100}, 200, degrees, focalLength);
        EXPECT_NE(wedge.pixelColor(inside).alpha(), 0) << degrees << ' ' << focalLength;
        EXPECT_EQ(wedge.pixelColor(outside).alpha(), 0) << degrees << ' ' << focalLength;
    }
}
