/*
 * Checks isSamePhoto on pictures that carry no date, so that the result rests on their size and
 * thumbnail. One scan is edited in ways people use and each result must match the cataloged
 * original, while other photos must not. The candidates' thumbnails are 128 pixels long and the
 * cataloged ones 320, so a match can't depend on equal thumbnail sizes.
 */
#include "catalog/entries/samephoto.h"

#include "support/pictures.h"
#include "vision/photos.h"

namespace {
PhotoFacts factsOf(const QImage &picture, int longestSide)
{
    // The size is that of the full picture, while the thumbnail shrinks in proportion: 600 x 400
    // with a longest side of 128 becomes 128 x 85.
    return {.size = picture.size(),
        .thumbnail = savedAs(picture.scaled(longestSide, longestSide, Qt::KeepAspectRatio), "jpg")};
}
}

// Scans have no capture date, so only their pictures tell.
TEST(Scan, IsTheSameAfterPeopleHaveEditedIt)
{
    const QImage scan(photoPath("coffee.png")); // 600 x 400
    const QImage turned = scan.transformed(QTransform().rotate(90));
    // Turning by one degree leaves empty wedges at the borders, so "straightened" keeps only the
    // inner 570 x 370.
    const std::pair<const char *, QImage> edits[] = {
        {"cropped", scan.copy(100, 50, 400, 300)},
        {"turned", turned},
        {"turned and cropped", turned.copy(50, 100, 300, 400)},
        {"mirrored", scan.mirrored(true, false)},
        {"reduced in size", scan.scaled(300, 200)},
        {"enlarged", scan.scaled(1200, 800)},
        {"straightened", scan.transformed(QTransform().rotate(1)).copy(20, 20, 570, 370)},
        {"without its colors", scan.convertToFormat(QImage::Format_Grayscale8)},
    };
    const PhotoFacts cataloged = factsOf(scan, 320);
    for (const auto &[edit, picture] : edits)
        EXPECT_TRUE(isSamePhoto(factsOf(picture, 128), cataloged)) << edit;
    // A date on one side alone must not prevent the match.
    PhotoFacts dated = factsOf(scan, 128);
    dated.minute = 1;
    EXPECT_TRUE(isSamePhoto(dated, cataloged));
    for (const char *other : {"astronaut.png", "camera.png", "rocket.jpg", "chelsea.png"}) {
        const QImage picture(photoPath(other));
        EXPECT_FALSE(isSamePhoto(factsOf(picture, 128), cataloged)) << other;
        // Stretched to exactly 600 x 400, the other photo has the scan's size too, so only the
        // thumbnail can tell them apart.
        EXPECT_FALSE(isSamePhoto(factsOf(picture.scaled(scan.size()), 128), cataloged)) << other;
    }
    // The left and right halves are equal in size and come from one scan but share no pixel.
    EXPECT_FALSE(
        isSamePhoto(factsOf(scan.copy(0, 0, 300, 400), 128), factsOf(scan.copy(300, 0, 300, 400), 320)));
}

TEST(Scan, WithoutAThumbnailIsOnlyKnownByItsSize)
{
    const QImage scan(photoPath("coffee.png"));
    // With no thumbnail to compare, 600 x 400 matches and 300 x 400 doesn't.
    const PhotoFacts cataloged = {.size = scan.size()};
    EXPECT_TRUE(isSamePhoto(factsOf(scan, 128), cataloged));
    EXPECT_FALSE(isSamePhoto(factsOf(scan.copy(0, 0, 300, 400), 128), cataloged));
}
