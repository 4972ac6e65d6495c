/*
 * Drives the display widgets with painting, simulated mouse and key events and dropped data, then
 * compares scales, rectangles, positions and callback counts with worked-out numbers. Notices and
 * the color scheme are reached through static calls, so they can carry state from one view to the
 * next. The last test makes pictures for people to look at and is skipped unless a folder is
 * given.
 */
#include "controls/displays/dropimageview.h"
#include "controls/displays/fillbar.h"
#include "controls/displays/popovernotification.h"
#include "controls/displays/transparentnotification.h"
#include "controls/displays/zoomview.h"
#include "controls/drops.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/labelbutton.h"
#include "controls/editors/starrating.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "controls/fields/colorwell.h"
#include "controls/look/appearance.h"
#include "core/base/runloop.h"

#include <QApplication>
#include <QBuffer>
#include <QFormLayout>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

static QImage plainPicture(int width, int height)
{
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(QColor(70, 130, 160));
    return picture;
}

TEST(FillBar, FitsItsSegmentsAndFindsTheOneUnderThePointer)
{
    // The sizes add up to 200. In a volume of 400 one unit takes about one pixel of the bar: the
    // videos end near 100, the rest near 200, and 205 shows the white background. Without a volume
    // size, or with 0, the 200 fill the whole bar, so 390 has a color too.
    const tmCatalogStatsRecord statistics{.sizeOfVideos = 100, .sizeOfArchives = 50, .sizeOfPDFs = 50};
    const auto colorAt = [&](int x, std::optional<quint64> sizeOfVolume) {
        const KVFillBarView bar({0, 0, 400, 40}, QFont(), statistics, sizeOfVolume);
        QImage image(400, 40, QImage::Format_RGB32);
        QPainter painter(&image);
        bar.paint(painter, Qt::white, Qt::black);
        return image.pixelColor(x, bar.barRect().center().y());
    };
    const QColor videos(0xf8e864), others(0x67a7f8);
    EXPECT_EQ(colorAt(95, 400), videos);
    EXPECT_EQ(colorAt(195, 400), others);
    EXPECT_EQ(colorAt(205, 400), QColor(Qt::white));
    EXPECT_EQ(colorAt(390, {}), others);
    EXPECT_EQ(colorAt(390, 0), others); // the size of these is unknown

    const KVFillBarView bar({0, 0, 800, 40}, QFont(), statistics, {});
    QList<qint16> kinds;
    // Notes each kind at the first pixel where it is found, so the list also checks the order from
    // left to right.
    for (int x = 0; x < 800; ++x) {
        if (const auto kind = bar.findKindAt({x, 20}); kind && !kinds.contains(*kind))
            kinds << *kind;
    }
    EXPECT_EQ(kinds, QList<qint16>({5, 3, 2, 6}));
}

TEST(ZoomView, ZoomsAndMovesWithinItsLimits)
{
    KVSuperQLView view;
    view.resize(1000, 1000);
    view.show();
    view.displayImage(plainPicture(10, 10));
    EXPECT_EQ(view.scale(), 80);
    view.displayImage(plainPicture(2000, 1000));
    // A row goes on from the scale that the previous one left. The 2000 pixels fit the width of
    // 1000 at 0.5; + goes up to 0.75, six - end at 0.1, = returns to the fitted 0.5 and X gives 1.
    const std::pair<const char *, double> cases[] = {{"+", 0.75}, {"------", 0.1}, {"=", 0.5}, {"X", 1}};
    for (const auto &[keys, scale] : cases) {
        QTest::keyClicks(&view, keys);
        EXPECT_EQ(view.scale(), scale) << keys;
    }
    // At scale 1 the centered picture starts at x = (1000 - 2000) / 2 = -500 and y = 0. The drag
    // adds 50 and 800, but y is held at 500, where the upper edge reaches the middle of the view.
    QTest::mousePress(&view, Qt::LeftButton, {}, {100, 100});
    QTest::mouseMove(&view, {150, 900});
    QTest::mouseRelease(&view, Qt::LeftButton);
    EXPECT_EQ(view.imageRect().topLeft(), QPointF(-450, 500));
    QTest::mouseDClick(&view, Qt::LeftButton);
    EXPECT_EQ(view.imageRect(), QRectF(0, 250, 1000, 500));
    view.setCanEdit(false);
    QTest::keyClicks(&view, "x");
    EXPECT_EQ(view.scale(), 0.5);
}

TEST(ZoomView, CountsThePixelsOfTheScreenItIsOn)
{
    struct OnAnyScreen : KVSuperQLView {
        int metric(PaintDeviceMetric metric) const override
        {
#if QT_VERSION >= QT_VERSION_CHECK(6, 8, 0)
            // A double doesn't fit the int that metric returns, so two metrics carry one part of
            // the ratio each.
            if (metric == PdmDevicePixelRatioF_EncodedA || metric == PdmDevicePixelRatioF_EncodedB)
                return encodeMetricF(metric, ratio);
#endif
            return metric == PdmDevicePixelRatio      ? int(ratio)
                : metric == PdmDevicePixelRatioScaled ? int(ratio * devicePixelRatioFScale())
                                                      : KVSuperQLView::metric(metric);
        }
        double ratio = 1.5;
    } view;
    view.resize(1000, 1000);
    view.show();
    view.displayImage(plainPicture(2000, 1000));
    EXPECT_EQ(view.scale(), 0.75);
    // The ratio is set before the event goes out, because sendEvent runs the view's handler at
    // once. At ratio 2 the fitted scale is 1000 * 2 / 2000 = 1, while the rectangle in logical
    // pixels stays as it was.
    const auto moveToScreen = [&](double ratio) {
        view.ratio = ratio;
        QEvent moved(QEvent::ScreenChangeInternal);
        QApplication::sendEvent(&view, &moved);
    };
    moveToScreen(2);
    EXPECT_EQ(view.scale(), 1);
    EXPECT_EQ(view.imageRect(), QRectF(0, 250, 1000, 500));
    QTest::keyClicks(&view, "-");
    // After a zoom by key the picture is not fitted again, which would give 1000 * 1.25 / 2000 =
    // 0.625. The scale is 0.75, so the width is 2000 * 0.75 / 1.25 = 1200.
    moveToScreen(1.25);
    EXPECT_EQ(view.scale(), 0.75);
    EXPECT_EQ(view.imageRect().width(), 1200);
}

TEST(RoundView, CanBeDraggedInsideItsParent)
{
    QWidget view;
    view.resize(300, 200);
    auto *panel = new TavColorRoundView(&view);
    panel->setGeometry(50, 50, 100, 40);
    panel->setCanDrag(true);
    view.show();
    // The panel is gripped at (10, 10), so the pointer would move it by (-210, 490) from (50, 50)
    // to (-160, 540). Held inside the parent, it ends at 0 and 200 - 40 = 160.
    QTest::mousePress(panel, Qt::LeftButton, {}, {10, 10});
    QTest::mouseMove(panel, {-200, 500});
    QTest::mouseRelease(panel, Qt::LeftButton);
    EXPECT_EQ(panel->pos(), QPoint(0, 160));
}

TEST(Notices, TheTransparentOneMovesToTheNewViewAndClosesWithIt)
{
    QWidget first;
    auto second = std::make_unique<QWidget>();
    second->resize(600, 400);
    TavTransparentNotification::showTransparentNotification("One", &first);
    const QWidget *box = TavTransparentNotification::showTransparentNotification("Two", second.get());
    EXPECT_TRUE(first.children().isEmpty());
    EXPECT_LE((box->geometry().center() - second->rect().center()).manhattanLength(), 2);
    // The notice is deleted along with its parent, so the next call has to make a new one.
    // QPointer turns null when that one is deleted after its short time.
    second.reset();
    const QPointer<QWidget> fading =
        TavTransparentNotification::showTransparentNotification("3", &first, 0.01);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !fading; }, 20000));
}

TEST(Notices, APopoverTakesTheFocusOnlyForAQuestion)
{
    QWidget window;
    window.resize(400, 300);
    auto *field = new QLineEdit(&window);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    int closed = 0, done = 0;
    KVPopoverNotification::showMessage("Note", field, 0)->closed = [&] { ++closed; };
    // Sent to the window and not to the field, so the key lands wherever the focus is. The letter
    // in the field shows that the note didn't take the focus.
    QTest::keyClick(window.windowHandle(), 'a');
    EXPECT_EQ(field->text(), "a");
    EXPECT_FALSE(RunLoop::isModal());
    EXPECT_EQ(closed, 0);
    QTest::mouseClick(field, Qt::LeftButton);
    EXPECT_EQ(closed, 1);

    for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return}) {
        auto *question = KVPopoverNotification::showMessageWithCancel("Add?", "Add", field, [&] { ++done; });
        // A click elsewhere closes a note but leaves a question open. After one round with Escape
        // and one with Return, done is 1: one key runs the action, the other doesn't.
        QTest::mouseClick(field, Qt::LeftButton);
        EXPECT_TRUE(question->isVisible());
        QTest::keyClick(question->findChildren<QPushButton *>().last(), key);
    }
    KVPopoverNotification::showMessage("Note", field, 0.05)->closed = [&] { ++closed; };
    EXPECT_TRUE(QTest::qWaitFor([&] { return closed == 2; }));
    EXPECT_EQ(done, 1);
}

TEST(DropImageView, AcceptsPicturesAndVideos)
{
    KVDragDropImageView view;
    view.show();
    QImage picture;
    QString file;
    view.imageDropped = [&](const QImage &image, const QString &) { picture = image; };
    view.imageFileDropped = [&](const QString &path) { file = path; };
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile("/films/notes.txt")});
    EXPECT_FALSE(dropData(&view, data));
    data.setUrls({QUrl::fromLocalFile("/films/sea.mov")});
    EXPECT_TRUE(dropData(&view, data));
    EXPECT_TRUE(QTest::qWaitFor([&] { return file == "/films/sea.mov"; }));

    QBuffer png;
    plainPicture(40, 30).save(&png, "PNG");
    // setData adds a format and removes none, so the data still holds the URL of sea.mov. The drop
    // offers both, and the picture has to arrive.
    data.setData("image/png", png.data());
    EXPECT_TRUE(dropData(&view, data));
    EXPECT_TRUE(QTest::qWaitFor([&] { return picture.size() == QSize(40, 30); }, 20000));
}

// To look at: if TAVROLIND_PICTURES names a folder, it gets a screenshot in each color scheme.
TEST(SmallControls, LookRightInBothSchemes)
{
    const QString folder = qEnvironmentVariable("TAVROLIND_PICTURES");
    if (folder.isEmpty())
        GTEST_SKIP();
    KVAppearance &colors = KVAppearance::singleton();
    colors.prepareAppearancesList();
    for (const bool isDark : {true, false}) {
        isDark ? colors.setDarkModeAppearance() : colors.setWhiteModeAppearance();
        QWidget window;
        auto *form = new QFormLayout(&window);
        form->setLabelAlignment(Qt::AlignRight);
        const auto row = [&](const char *title, auto *control) {
            auto *label = new KVLabelButtonWithMenu(title);
            label->setMenuDelegate([](QMenu &menu) { menu.addAction("Find"); });
            form->addRow(label, control);
            return control;
        };
        row("Title", new KVTextField)->setStringValue("Evening at the harbour");
        auto *caption = row("Caption", new KVTextField);
        caption->setAllowAutoResize(true);
        caption->setStringValue(
            "The last boats come in while the light goes, and the gulls follow them home.");
        row("City", new KVItemPickerTextField)->setText("Bergen");
        row("Keywords", new VextalTokenField(VextalTokenField::keywordsType))
            ->setTokens({"boats", "evening", "gulls", "harbour", "North Sea", "Norway", "summer holidays"});
        row("Taken", new DatePickerControl)->setStringValue("2024-07-17 21:30:00");
        row("Expires", new DatePickerControl);
        row("Rating", new StarRatingControl)->setRating(3);
        row("Color", new TavColorWell)->setColor(QColor(0xde53e7));
        auto *cover = row("Cover", new KVDragDropImageView);
        auto *viewer = new KVSuperQLView;
        viewer->setMinimumHeight(150);
        viewer->displayImage(plainPicture(900, 300));
        form->addRow(viewer);
        window.resize(460, 680);
        window.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
        TavTransparentNotification::showTransparentNotification("This is the last photo.", viewer);
        const QString name = folder + (isDark ? "/controls-dark" : "/controls-light");
        // save doesn't create folders: with a missing one it returns false and the test fails.
        EXPECT_TRUE(window.grab().save(name + ".png"));
        KVPopoverNotification::showMessageWithCancel("Replace the cover of this song?", "Replace", cover, {});
        EXPECT_TRUE(window.grab().save(name + "-popover.png"));
    }
}
