/*
 * Tests how the side panes of a window share its width with the content. A pane can be hidden for
 * two reasons, a narrow window or a person's choice, and only the first is undone when the window
 * grows. Widths and choices are kept in preferences, so building a second Panes stands for a
 * restart.
 */
#include "browser/itemwindow/windowpanes.h"
#include "core/preferences/preferences.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {
struct Panes {
    explicit Panes(int width)
    {
        view.resize(width, 400);
        view.show();
    }

    // The widths of the library and the inspector in a window of this width; 0 if hidden.
    QPoint widthsAt(int width)
    {
        view.resize(width, 400);
        // Lets pending layout work finish before the widths are read.
        QCoreApplication::processEvents();
        return {library->isVisible() ? library->width() : 0, inspector->isVisible() ? inspector->width() : 0};
    }

    // Members are initialized in this order, so the three widgets must stay above `view`, which
    // takes them.
    QWidget *library = new QWidget, *content = new QWidget, *inspector = new QWidget;
    WindowPanes view{SidePane{library, {Pref<int>{"mWSourceWidth", 220}, 100, 800}}, content,
        SidePane{inspector, {Pref<int>{"mWInspWidth", 320}, 200, 900}}};
};
}

TEST(SidePanes, GiveWayInANarrowWindowAndComeBackAsTheyWere)
{
    Panes panes(1280);
    EXPECT_EQ(panes.widthsAt(1600), QPoint(220, 320));
    // The library gives way first, below 800, and the inspector only below 600.
    EXPECT_EQ(panes.widthsAt(799), QPoint(0, 320));
    EXPECT_EQ(panes.widthsAt(599), QPoint(0, 0));
    EXPECT_EQ(panes.widthsAt(1280), QPoint(220, 320));

    panes.view.setShown(WindowPanes::Library, false);
    panes.widthsAt(700);
    EXPECT_EQ(panes.widthsAt(1280), QPoint(0, 320)) << "what people hid stays hidden";
}

TEST(SidePanes, StayInANarrowWindowIfPeopleShowThemThere)
{
    {
        Panes panes(700);
        EXPECT_EQ(panes.widthsAt(700).x(), 0);
        panes.view.setShown(WindowPanes::Library, true);
        // 710 makes this a real resize that is still narrow; the choice must outlast it.
        EXPECT_GT(panes.widthsAt(710).x(), 0);
    }
    Panes restarted(700);
    EXPECT_GT(restarted.widthsAt(700).x(), 0);
    restarted.view.setShown(WindowPanes::Library, false);
    EXPECT_EQ(Panes(700).widthsAt(700).x(), 0);
}

TEST(SidePanes, KeepTheWidthsTheyWereDraggedTo)
{
    const auto drag = [](QWidget *divider, int distance) {
        // The divider follows the mouse, so at the release the mouse is again at its own x of 0.
        QTest::mousePress(divider, Qt::LeftButton, {}, {0, 2});
        QTest::mouseMove(divider, {distance, 2});
        QTest::mouseRelease(divider, Qt::LeftButton, {}, {0, 2});
    };
    QPoint chosen;
    {
        Panes panes(1280);
        drag(panes.view.handle(1), 80);
        chosen.setX(panes.widthsAt(1280).x());
        panes.view.setShown(WindowPanes::Library, false);
        panes.widthsAt(1280);
        // Moving left widens the inspector, from 320 to about 400. The library is hidden meanwhile
        // and must still keep its 300.
        drag(panes.view.handle(2), -80);
        chosen.setY(panes.widthsAt(1280).y());
    }
    EXPECT_LT((chosen - QPoint(300, 400)).manhattanLength(), 5); // the mouse isn't exactly on the line
    EXPECT_EQ(Panes(1280).widthsAt(1280), chosen);

    // A stored width beyond the pane's maximum of 900 is cut to it.
    VXPrefsManager::singleton().prefSetNumber(1000, "mWInspWidth");
    EXPECT_EQ(Panes(1600).widthsAt(1600).y(), 900);
}
