/*
 * Checks what vision() finds in pictures, namely faces, labels and text, and how feature prints
 * compare and survive storage. Apart from the test with blank and null pictures, the tests load
 * photos through photo(), so missing models end them with an exception. The expected places and
 * distances are bounds rather than exact values, except where the same input must give the same
 * print.
 */
#include "core/formats/zlibdata.h"
#include "vision/featureprint.h"
#include "vision/photos.h"
#include "vision/vision.h"

// Turns a missing result into an empty list, so callers can't tell a failure from a picture
// without labels.
static QStringList labelsOf(const QImage &picture)
{
    QStringList names;
    for (const PictureLabel &label : vision().labels(picture).value_or(QList<PictureLabel>()))
        names << label.name;
    return names;
}

TEST(Vision, FindsFacesAndPeopleOnlyWhereThereAreSome)
{
    const struct {
        const char *name;
        QRect face;
    } cases[] = {
        {"astronaut.png", {180, 70, 90, 110}},
        {"camera.png", {185, 70, 70, 100}},
        {"coffee.png", {}},
        {"rocket.jpg", {}},
    };
    for (const auto &[name, place] : cases) {
        SCOPED_TRACE(name);
        const auto faces = vision().faces(photo(name));
        ASSERT_TRUE(faces);
        // A null rectangle marks a photo without people, which must have neither a face nor the
        // label. In the astronaut's photo, the centre of the only face must lie within x 180 to
        // 269 and y 70 to 179.
        ASSERT_EQ(faces->size(), place.isNull() ? 0 : 1);
        EXPECT_EQ(labelsOf(photo(name)).contains("person"), !place.isNull());
        for (const QRect &face : *faces)
            EXPECT_TRUE(place.contains(face.center()));
    }
}

TEST(Vision, ReadsEachLineOfASign)
{
    QImage sign(640, 480, QImage::Format_RGB32);
    sign.fill(Qt::white);
    QPainter painter(&sign);
    painter.setFont(QFont("DejaVu Sans", 32));
    painter.drawText(60, 120, "Harbour Museum");
    painter.drawText(60, 300, "Open on Sunday");
    painter.end();
    EXPECT_EQ(vision().text(sign), (QStringList{"Harbour Museum", "Open on Sunday"}));
    EXPECT_EQ(vision().text(photo("coffee.png")), QStringList());

    // The smaller the letters, the lower the confidence.
    const QImage blurred = sign.scaled(sign.size() / 4, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                               .scaled(sign.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // Scaling to 160 x 120 and back has removed detail. Both lines still reach a confidence of
    // 0.1, but neither reaches 0.99.
    EXPECT_EQ(vision().text(blurred, 0.1f)->size(), 2);
    EXPECT_EQ(vision().text(blurred, 0.99f), QStringList());
}

TEST(Vision, DistinguishesANullPictureFromAnEmptyOne)
{
    // Valid but fully transparent, and 50 times as high as wide. It must give an empty list of
    // faces, while a null picture gives no list.
    QImage blank(40, 2000, QImage::Format_ARGB32);
    blank.fill(Qt::transparent);
    EXPECT_EQ(vision().faces(blank), QList<QRect>());
    EXPECT_TRUE(FeaturePrint::of(blank));
    EXPECT_EQ(vision().faces(QImage()), std::nullopt);
    EXPECT_FALSE(FeaturePrint::of(QImage()));
}

TEST(FeaturePrint, IsCloseToThatOfACopyAndFarFromThoseOfOtherPhotos)
{
    const QImage astronaut = photo("astronaut.png");
    const auto print = FeaturePrint::of(astronaut);
    ASSERT_TRUE(print);
    const QImage copies[] = {
        astronaut.scaled(160, 160, Qt::KeepAspectRatio, Qt::SmoothTransformation),
        astronaut.copy(25, 25, 461, 461),
        astronaut.mirrored(true, false),
    };
    // A smaller copy, a cropped one and a mirrored one must stay below 0.35, and other photos
    // above 0.5, which leaves a gap between the two groups.
    for (const QImage &copy : copies)
        EXPECT_LT(FeaturePrint::of(copy)->distanceTo(*print), 0.35);
    for (const char *other : {"camera.png", "coffee.png", "rocket.jpg"})
        EXPECT_GT(FeaturePrint::of(photo(other))->distanceTo(*print), 0.5) << other;
}

TEST(FeaturePrint, StaysTheSameWhenStored)
{
    const auto print = FeaturePrint::of(photo("coffee.png"));
    const QByteArray stored = print->encode();
    EXPECT_EQ(FeaturePrint::decode(stored)->distanceTo(*print), 0);

    // The stored form is compressed. Unpacking it, changing the fourth byte and packing it again
    // makes data that still unpacks, so decode() must refuse it for its content.
    QByteArray ofAnotherModel = zlibUnpacked(stored, 1000);
    ofAnotherModel[3] = '2';
    for (const QByteArray &wrong :
        {QByteArray(), stored.chopped(9), QByteArray("bplist00"), zlibPacked(ofAnotherModel)})
        EXPECT_FALSE(FeaturePrint::decode(wrong));
}

TEST(Vision, GivesTheSameResultsOnManyThreads)
{
    const QImage coffee = photo("coffee.png");
    const QImage astronaut = photo("astronaut.png");
    const auto print = FeaturePrint::of(coffee);
    std::vector<std::thread> threads;
    // Atomic because four threads add to it. A round adds 1 only if all its results are right, so
    // 4 threads with 3 rounds give 12.
    std::atomic<int> right = 0;
    for (int thread = 0; thread < 4; ++thread) {
        threads.emplace_back([&] {
            for (int round = 0; round < 3; ++round) {
                right += FeaturePrint::of(coffee)->distanceTo(*print) == 0
                    && vision().faces(astronaut)->size() == 1 && vision().text(coffee)->isEmpty()
                    && labelsOf(astronaut).contains("person");
            }
        });
    }
    // The threads use the test's local variables by reference, so they must end before the count
    // is read and the variables go.
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(right, 12);
}
