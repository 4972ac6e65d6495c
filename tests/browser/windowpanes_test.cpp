#include "browser/windowpanes.h"
#include "core/preferences.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {
struct Panes {
    explicit Panes(int width)
    {
        view.resize(width, 400);
        view.show();
    }

    // Of the library and the inspector, in a window of this width; 0 while one is hidden.
    QPoint widthsAt(int width)
    {
        view.resize(width, 400);
        QCoreApplication::processEvents();
        return {library->isVisible() ? library->width() : 0, inspector->isVisible() ? inspector->width() : 0};
    }

    QWidget *library = new QWidget, *content = new QWidget, *inspector = new QWidget;
    QWidget *leftGrip = new QWidget(content), *rightGrip = new QWidget(content);
    WindowPanes view{{library, leftGrip}, content, {inspector, rightGrip}};
};

class SidePanes : public testing::Test {
protected:
    ~SidePanes() override
    {
        for (const char *key : {"mWSourceWidth", "mWInspWidth"})
            UserDefaults::standard().remove(key);
    }
};
}

TEST_F(SidePanes, GiveWayInANarrowWindowAndComeBackAsTheyWere)
{
    Panes panes(1280);
    EXPECT_EQ(panes.widthsAt(1600), QPoint(260, 490));
    EXPECT_EQ(panes.widthsAt(799), QPoint(0, 490));
    EXPECT_EQ(panes.widthsAt(599), QPoint(0, 0));
    EXPECT_EQ(panes.widthsAt(1280), QPoint(260, 490));

    panes.view.setShown(WindowPanes::Library, false);
    panes.widthsAt(700);
    EXPECT_EQ(panes.widthsAt(1280), QPoint(0, 490)) << "what people hid stays hidden";
}

TEST_F(SidePanes, KeepTheWidthsTheyWereDraggedTo)
{
    const auto drag = [](QWidget *grip, int distance) {
        QTest::mousePress(grip, Qt::LeftButton, {}, {2, 2});
        QTest::mouseMove(grip, {2 + distance, 2});
        QTest::mouseRelease(grip, Qt::LeftButton, {}, {2, 2});
    };
    {
        Panes panes(1280);
        drag(panes.leftGrip, 40);
        EXPECT_EQ(panes.widthsAt(1280), QPoint(300, 490));
        panes.view.setShown(WindowPanes::Library, false);
        panes.widthsAt(1280);
        drag(panes.rightGrip, 90);
    }
    EXPECT_EQ(Panes(1280).widthsAt(1280), QPoint(300, 400));

    VXPrefsManager::singleton().prefSetNumber(1000, "mWInspWidth");
    EXPECT_EQ(Panes(1600).widthsAt(1600), QPoint(300, 900));
}
