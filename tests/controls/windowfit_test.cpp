/*
 * Checks that windows fit the screen however much they contain, and that they open and grow in
 * sensible places. Most tests fill a sample window with more rows than fit, show it and compare
 * its geometry with the screen. Growth takes effect in the event loop, so those checks wait for a
 * condition instead of reading sizes at once. The remaining tests cover long headings, the mouse
 * wheel and the text size.
 */
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/toolwindow.h"
#include "controls/look/textsize.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDialog>
#include <QFormLayout>
#include <QIcon>
#include <QLineEdit>
#include <QMainWindow>
#include <QPushButton>
#include <QScreen>
#include <QSpinBox>
#include <QTest>
#include <QWheelEvent>
#include <gtest/gtest.h>

namespace {
constexpr int moreThanFit = 60;

// A window as large as its contents, with buttons below.
struct Settings : ToolWindow {
    Settings()
        : ToolWindow(Keys())
        , column(this)
        , close("Close")
    {
        // The layout itself sets the window's size, so the window follows its contents and can't
        // be resized by hand.
        column.setSizeConstraint(QLayout::SetFixedSize);
        column.addWidget(&page);
        column.addWidget(&close);
    }
    void addFields(int count)
    {
        while (count-- > 0)
            form.addRow("Name", new QLineEdit);
    }

    QVBoxLayout column;
    QWidget page;
    // Declared after the page, since members are built in this order and the form needs its page.
    QFormLayout form{&page};
    QPushButton close;
};

bool isOnScreen(const QWidget &window)
{
    return window.screen()->availableGeometry().contains(window.geometry());
}
}

TEST(WindowFit, ContentsScrollIfTheScreenIsTooSmallButButtonsStayVisible)
{
    // The contents are too tall either from the start or only once the window is open; both ways
    // must end alike.
    for (const bool growsWhileOpen : {false, true}) {
        Settings window;
        window.addFields(growsWhileOpen ? 2 : moreThanFit);
        window.showGUI();
        const int heightAtFirst = window.height();
        if (growsWhileOpen)
            window.addFields(moreThanFit);
        // The height is checked as well, because a window that hasn't grown yet would be on the
        // screen too.
        EXPECT_TRUE(QTest::qWaitFor([&] { return isOnScreen(window) && window.height() > 500; }, 30'000))
            << heightAtFirst;
        EXPECT_TRUE(window.rect().contains(window.close.geometry()));
        // The page keeps its full height and is scrolled, not squeezed.
        EXPECT_GT(window.page.height(), window.height()) << "it is complete";

        window.page.hide();
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.height() < 100; }, 30'000)) << "no gap is left";
        window.page.show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.height() > 500; }, 30'000));
    }
}

TEST(WindowFit, ButtonsStayVisibleEvenIfSeveralPartsAreTall)
{
    Settings window;
    window.addFields(moreThanFit);
    QWidget list;
    // This part alone is as tall as the screen, so scrolling just the form wouldn't be enough.
    list.setFixedHeight(window.screen()->availableGeometry().height());
    window.column.insertWidget(0, &list);
    window.showGUI();
    EXPECT_TRUE(QTest::qWaitFor([&] { return isOnScreen(window) && window.height() > 500; }, 30'000));
    EXPECT_TRUE(window.rect().contains(window.close.geometry()));
}

TEST(WindowFit, ColumnsGetOnlyTheWidthThatTheScreenHas)
{
    Settings window;
    const QSize screen = window.screen()->availableSize();
    window.addFields(1);
    // A strut gives the column a minimum width, here 100 pixels more than the screen has.
    window.column.addStrut(screen.width() + 100);
    window.showGUI();
    EXPECT_LE(window.width(), screen.width());
    EXPECT_GT(window.width(), screen.width() / 2);
}

TEST(WindowFit, PartsBesideEachOtherScrollTogether)
{
    ToolWindow window{ToolWindow::Keys()};
    QWidget list, page;
    const QSize screen = window.screen()->availableSize();
    page.setMinimumSize(screen.width(), screen.height() - 50);
    QHBoxLayout across(&window);
    across.addWidget(&list);
    across.addWidget(&page);
    window.showGUI();
    // Bounding the size to the screen changes nothing only if neither side is larger than the
    // screen.
    EXPECT_EQ(window.size(), window.size().boundedTo(screen));
    EXPECT_EQ(page.mapTo(&window, QPoint()).y(), across.contentsMargins().top()) << "no gap is above it";
}

TEST(WindowFit, LongNamesDontWidenADialog)
{
    QDialog dialog;
    // About 400 characters, while the dialog may be no wider than 70 digits.
    const QString names = QString("2019-05-12 Rome, Piazza Navona 0001.jpg, ").repeated(10);
    windowColumn(&dialog)->addLayout(dialogHeading(QIcon(), names, "Sentence"));
    EXPECT_LT(dialog.sizeHint().width(), 70 * dialog.fontMetrics().horizontalAdvance('0'));
}

TEST(WindowFit, TheWheelScrollsWithoutChangingSettings)
{
    Settings window;
    QSpinBox number;
    // The spin box is declared after the window, so it is destroyed first and leaves its parent
    // before that deletes its children.
    window.form.addRow("Number", &number);
    window.addFields(moreThanFit);
    window.showGUI();
    // 120 is one notch of a usual wheel, which would normally raise the number to 1.
    QWheelEvent turn({5, 5}, number.mapToGlobal(QPointF(5, 5)), {}, {0, 120}, {}, {}, {}, false);
    QApplication::sendEvent(&number, &turn);
    EXPECT_EQ(number.value(), 0);
    // Qt passes a wheel event on to the parent only if the widget ignores it.
    EXPECT_FALSE(turn.isAccepted()) << "the wheel must scroll the window";
}

TEST(WindowFit, ToolsOpenOverTheActiveWindowAndStayOnTheScreenWhenTheyGrow)
{
    QMainWindow main;
    main.setGeometry(300, 200, 400, 300);
    main.show();
    main.activateWindow();
    // The tool is placed over the active window, so this one must be active before the tool is
    // shown.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&main, 30'000));
    Settings tool;
    tool.addFields(1);
    tool.showGUI();
    // Two pixels are allowed for rounding when the centers are halved.
    EXPECT_LE((tool.geometry().center() - main.geometry().center()).manhattanLength(), 2);

    // Only about 100 pixels are left below its top, so a tool taller than 200 must move up.
    tool.move(tool.x(), tool.screen()->availableGeometry().bottom() - 100);
    tool.addFields(10);
    EXPECT_TRUE(QTest::qWaitFor([&] { return tool.height() > 200; }, 30'000));
    EXPECT_TRUE(isOnScreen(tool));

    // About 50 pixels of its width stay visible. Growing must not pull it back from there.
    const QPoint partlyOff(tool.screen()->availableGeometry().right() - 50, 100);
    tool.move(partlyOff);
    const int height = tool.height();
    tool.addFields(2);
    EXPECT_TRUE(QTest::qWaitFor([&] { return tool.height() > height; }, 30'000));
    EXPECT_EQ(tool.pos(), partlyOff) << "people moved it there";
}

TEST(WindowFit, WindowsThatGrowLeaveRoomForTheirTitleBar)
{
    Settings window;
    window.setWindowFlag(Qt::FramelessWindowHint); // as on a slow desktop, which adds the title bar later
    window.addFields(1);
    window.move(100, 100);
    window.showGUI();
    window.addFields(moreThanFit);
    EXPECT_TRUE(QTest::qWaitFor([&] { return isOnScreen(window) && window.height() > 500; }, 30'000));
    // At the very top of the screen, a title bar added later would have no room.
    EXPECT_GT(window.y(), 0);
}

TEST(TextSize, GrowsWithTheTextOfTheDesktop)
{
    const QFont before = QApplication::font();
    // 13 pixels belong to 10 points: 15 points give 19.5, rounded to 20, and 8 points don't make
    // the text smaller.
    for (const auto &[points, pixels] : {std::pair{8, 13}, {10, 13}, {15, 20}, {20, 26}}) {
        QApplication::setFont(QFont(before.family(), points));
        EXPECT_EQ(textPixels(13), pixels) << points;
    }
    // The font belongs to the whole program, so later tests would get the wrong sizes without
    // this.
    QApplication::setFont(before);
}
