/*
 * Checks documentPicture, which makes one picture of a requested size from a drawing, a font or a
 * document with a stored preview. Each test writes its files into a sample folder, asks for the
 * picture and looks at its size and colors. In the preview test, red marks the picture that should
 * be found and blue one that should be passed over. A null image is the expected answer for
 * unreadable or unsuitable files.
 */
#include "helper/documents/documentpicture.h"
#include "helper/documents/samples.h"
#include "metadata/images/imagesource.h"

#include <QBuffer>
#include <QColor>
#include <gtest/gtest.h>

namespace {
QByteArray picture(QColor color, int width = 40, int height = 30, const char *format = "jpg")
{
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(color);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    EXPECT_TRUE(image.save(&buffer, format, 100));
    return bytes;
}

QColor middleOf(const QImage &image)
{
    return image.isNull() ? QColor() : image.pixelColor(image.width() / 2, image.height() / 2);
}

int darkPixels(const QImage &image)
{
    int count = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            count += qGray(image.pixel(x, y)) < 128;
    }
    return count;
}
}

TEST(DocumentPicture, DrawingsHaveAWhiteBackground)
{
    const SampleFolder folder;
    const QString path = folder.save("a.SVG", R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10">
        <rect width="10" height="10" fill="red"/><text x="11" y="8" font-size="8">M</text></svg>)");
    // Ten pixels per unit: the rectangle covers 100 x 100 = 10000 pixels, so more than 10050 dark
    // ones need the letter to be drawn too.
    const QImage image = documentPicture(path, 200);
    ASSERT_EQ(image.size(), QSize(200, 100));
    EXPECT_EQ(image.pixelColor(50, 50), QColor(Qt::red));
    EXPECT_EQ(image.pixelColor(199, 2), QColor(Qt::white));
    EXPECT_GT(darkPixels(image), 10'050); // red counts as dark, so the letter adds some
    EXPECT_TRUE(documentPicture(folder.save("b.svg", "<svg"), 200).isNull());
}

TEST(DocumentPicture, DrawingsShowNoOtherFile)
{
    const SampleFolder folder;
    const QByteArray red = picture(Qt::red, 40, 30, "png"), secret = folder.save("secret.png", red).toUtf8();
    const QByteArray styles = folder.save("secret.css", "rect { fill: red }").toUtf8();
    const auto drawing = [](const QByteArray &content) -> QByteArray {
        return "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
               "width='10' height='10'>"
            + content + "</svg>";
    };
    const auto showing = [&](const QByteArray &address) {
        return drawing("<image width='10' height='10' xlink:href='" + address + "'/>");
    };
    // The first three rows use what the drawing itself contains and must work. The others reach
    // for another file, by its path, through an entity, through a drawing nested in a data
    // address, or through a style sheet.
    const std::pair<QByteArray, bool> cases[] = {
        {showing("data:image/png;base64," + red.toBase64()), true},
        {drawing("<defs><rect id='a' width='10' height='10' fill='red'/></defs><use xlink:href='#a'/>"),
            true},
        {drawing("<style><![CDATA[svg > rect { fill: red }]]></style><rect width='10' height='10'/>"), true},
        {showing(secret), false},
        {"<!DOCTYPE svg [<!ENTITY e '" + secret + "'>]>" + showing("&e;"), false},
        {showing("data:image/png;base64," + showing(secret).toBase64()), false},
        {"<?xml-stylesheet type=\"text/css\" href=\"" + styles + "\"?>"
                + drawing("<rect width='10' height='10'/>"),
            false},
    };
    for (const auto &[content, isRed] : cases) {
        const QImage image = documentPicture(folder.save("a.svg", content), 20);
        EXPECT_FALSE(image.isNull()) << content.constData();
        // With the style sheet left out, the last rectangle keeps the black that SVG fills with by
        // default.
        EXPECT_EQ(middleOf(image) == Qt::red, isRed) << content.constData();
    }
    // This is also true for a drawing with the name of a photo.
    EXPECT_FALSE(ImageSource::open(folder.save("a.png", showing(secret))));
    // The member has the name of a photo but holds a drawing, so it is refused for its content.
    EXPECT_TRUE(documentPicture(folder.archive("a.key", {{"preview.jpg", showing(secret)}}), 20).isNull());
}

TEST(DocumentPicture, FontsShowSampleLetters)
{
    const QString font = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
    const QImage image = documentPicture(font, 256);
    ASSERT_EQ(image.size(), QSize(256, 256));
    EXPECT_GT(darkPixels(image), 3000);
    EXPECT_EQ(image.pixelColor(2, 2), QColor(Qt::white));
    // The unnamed folder lives until the end of this statement, so the file is still there when it
    // is read.
    EXPECT_TRUE(documentPicture(SampleFolder().save("a.ttf", "no font"), 256).isNull());
}

TEST(DocumentPicture, UsesTheStoredPreview)
{
    const SampleFolder folder;
    // Here a.key is a folder and not an archive.
    folder.save("a.key/QuickLook/Thumbnail.jpg", picture(Qt::red));
    const QByteArray container =
        R"(<container><rootfiles><rootfile full-path="OPS/book.opf"/></rootfiles></container>)";
    // The cover is the item whose id the meta element names, not the first picture. Its address is
    // relative to OPS and has an escaped space, so it leads to the member "My cover.jpg" at the
    // root.
    const QByteArray book = R"(<package><metadata><meta name="cover" content="c"/></metadata><manifest>
        <item id="a" href="a.jpg" media-type="image/jpeg"/>
        <item id="c" href="../My%20cover.jpg" media-type="image/jpeg"/></manifest></package>)";
    // A size of 0 x 0 stands for a null image. Large previews shrink to fit 100, so 1000 x 500
    // becomes 100 x 50, and small ones keep their size.
    const struct {
        QString path;
        QSize size;
    } cases[] = {
        {folder.path("a.key"), {40, 30}},
        {folder.archive("a.pptx", {{"docProps/thumbnail.jpeg", picture(Qt::red)}, {"ppt/a.xml", ""}}),
            {40, 30}},
        {folder.archive("a.pages",
             {{"preview.jpg", picture(Qt::red, 1000, 500)}, {"QuickLook/Thumbnail.jpg", picture(Qt::blue)}}),
            {100, 50}},
        {folder.archive("b.pages", {{"QuickLook/Preview.pdf", pdfWith({"0 0 50 40"})}}), {50, 40}},
        {folder.archive("a.epub",
             {{"META-INF/container.xml", container}, {"OPS/book.opf", book}, {"OPS/a.jpg", picture(Qt::blue)},
                 {"My cover.jpg", picture(Qt::red)}}),
            {40, 30}},
        {folder.save("a.afphoto", "data" + picture(Qt::red, 40, 30, "png") + "data"), {40, 30}},
        {folder.archive("b.epub", {{"META-INF/container.xml", "<rootfile"}}), {0, 0}},
        {folder.archive("a.zip", {{"photo.jpg", picture(Qt::red)}}), {0, 0}},
        {folder.save("a.c4d", "something else"), {0, 0}},
    };
    for (const auto &c : cases) {
        const QImage image = documentPicture(c.path, 100);
        EXPECT_EQ(image.size(), c.size) << qPrintable(c.path);
        EXPECT_TRUE(image.isNull() || middleOf(image).red() > 250) << qPrintable(c.path);
    }
}
