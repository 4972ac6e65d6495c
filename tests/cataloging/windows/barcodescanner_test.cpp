/*
 * Feeds pictures and typed numbers to the product code reader and the scanner window, and checks
 * the catalogs, alerts and web requests that result. Pictures are drawn from a generated barcode
 * and passed through the callback that a fake camera receives in start. The window then queries a
 * local server, whose reply function decides by the request path whether a release with two discs
 * or an empty answer goes back. The tests need the zint program and an event loop that runs while
 * they wait.
 */
#include "cataloging/windows/barcodescanner.h"

#include "cataloging/workbench/workbench.h"
#include "core/barcodes/barcode.h"
#include "support/dialogs.h"
#include "support/standinserver.h"

#include <QLineEdit>
#include <QPainter>
#include <QProcess>
#include <QRandomGenerator>
#include <QTest>

namespace {
// The barcode as a camera sees it: crooked and with noise.
QImage seenByCamera(const QString &type, const QString &digits)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("code.png");
    EXPECT_EQ(QProcess::execute("zint", {"-b", type, "-d", digits, "--scale", "2", "-o", path}), 0);
    QImage frame(1280, 720, QImage::Format_RGB32);
    frame.fill(QColor(150, 120, 90));
    QPainter painter(&frame);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.translate(500, 200);
    painter.rotate(12);
    painter.drawImage(QPoint(), QImage(path));
    painter.end();
    // The fixed seed gives the same noise in each run. bounded excludes its upper end, so a pixel
    // changes by -25 to 25, equally in its three colors; qBound stops 255 + 20 at 255 instead of
    // making an invalid color.
    QRandomGenerator noise(7);
    for (int y = 0; y < frame.height(); ++y) {
        for (int x = 0; x < frame.width(); ++x) {
            const int change = noise.bounded(-25, 26);
            const QColor color = frame.pixelColor(x, y);
            frame.setPixelColor(x, y,
                QColor(qBound(0, color.red() + change, 255), qBound(0, color.green() + change, 255),
                    qBound(0, color.blue() + change, 255)));
        }
    }
    return frame;
}

// Keeps the callback of start in a variable of the test, so the test can send frames by calling it
// and can tell from its being empty that the camera is stopped. The variable must outlive the
// scanner that owns this source.
struct FedCamera : FrameSource {
    explicit FedCamera(Show &show)
        : shown(show)
    {
    }
    QStringList cameras() const override { return {"Front"}; }
    void start(int, Show show) override { shown = std::move(show); }
    void stop() override { shown = nullptr; }

    Show &shown;
};

class BarcodeScanner : public testing::Test {
protected:
    BarcodeScanner()
    {
        bench.prefer("musicBrainzAddress", server.address());
        bench.prefer("catAudioCoverArt", false);
    }
    static QByteArray reply(const QByteArray &path)
    {
        const QByteArray release = "<release id='01234567-89ab-cdef-0123-456789abcdef'><title>"
            + QByteArray(500, 'x') + "</title><artist><name>Two</name></artist><medium-list>";
        QByteArray media;
        for (const QByteArray number : {"1", "2"})
            media += "<medium id='0123456" + number
                + "-89ab-cdef-0123-456789abcdef'><track-list><track><title>Song " + number
                + "</title></track></track-list></medium>";
        const bool isKnown = path.contains("barcode:4006381333931") || path.contains("discids");
        return StandInServer::page(isKnown ? release + media + "</medium-list></release>" : "<metadata/>");
    }
    static qsizetype catalogs() { return CatalogList::singleton().all().size(); }

    Workbench bench;
    StandInServer server{reply};
};
}

TEST(ProductCodes, AreTheOnlyBarcodesReadFromPictures)
{
    // The check digit is added when the picture is made: the weighted sum of the 12 digits is 89,
    // so 1 is needed to reach 90 and the code reads 4006381333931.
    const std::optional<ProductCode> ean = findProductCode(seenByCamera("EANX", "400638133393"));
    ASSERT_TRUE(ean);
    EXPECT_EQ(ean->digits, "4006381333931");
    EXPECT_TRUE(ean->place.intersects(QRect(500, 200, 200, 100)));
    EXPECT_FALSE(findProductCode(seenByCamera("CODE128", "x&query=all")));
    EXPECT_FALSE(findProductCode(QImage()));
}

TEST_F(BarcodeScanner, ACaseHeldInFrontOfTheCameraBecomesACatalogForEachDisc)
{
    FrameSource::Show show;
    TavBarcodeScanner scanner(std::make_unique<FedCamera>(show));
    scanner.showGUI();
    ASSERT_TRUE(show);
    const QImage frame = seenByCamera("EANX", "400638133393");
    show(frame);
    ASSERT_TRUE(QTest::qWaitFor([&] { return catalogs() == 2; }, 60'000));
    ASSERT_TRUE(QTest::qWaitFor([&] { return bool(show); }, 60'000)) << "the camera runs again";
    show(frame); // the case is still there
    QTest::qWait(200);
    // The count covers both frames: showing the same case again must not start another search.
    EXPECT_EQ(server.requests.size(), 2);
    EXPECT_TRUE(bench.alerts.isEmpty());
    scanner.close();
    EXPECT_FALSE(show);
}

TEST_F(BarcodeScanner, ANumberCanBeTypedWithoutACamera)
{
    struct NoCamera : FrameSource {
        QStringList cameras() const override { return {}; }
        void start(int, Show) override { ADD_FAILURE(); }
        void stop() override { }
    };
    TavBarcodeScanner scanner(std::make_unique<NoCamera>());
    scanner.showGUI();
    auto *number = scanner.findChild<QLineEdit *>();
    const auto search = [&](const QString &text) {
        number->setText(text);
        QTest::keyClick(number, Qt::Key_Return);
        // The field is emptied when a search has ended, with or without a result, so this is the
        // signal to wait for.
        EXPECT_TRUE(QTest::qWaitFor([&] { return number->text().isEmpty(); }, 60'000));
    };
    // Spaces, the hyphen and the letter are dropped, which leaves 0012345678905; of these 13
    // digits the leading zero goes too, giving the 12 digits expected below. The HTTP after the
    // number proves that nothing follows it in the request.
    search("0 012345-67890 5 x");
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.contains("012345678905"));
    EXPECT_TRUE(server.requests[0].contains("barcode:012345678905 HTTP")) << server.requests[0].data();
    const int width = scanner.width();
    search("EAN 4006381333931");
    EXPECT_EQ(scanner.width(), width) << "a long name widens the window";
    EXPECT_EQ(catalogs(), 2);

    server.close();
    search("1");
    EXPECT_EQ(bench.alerts.size(), 2);
}
