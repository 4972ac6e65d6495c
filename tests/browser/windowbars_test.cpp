/*
 * Narrows a toolbar from 1200 in steps of 20 and checks that buttons disappear one after another
 * in a fixed order, and never come back on the way down.
 */
#include "browser/itemwindow/windowbars.h"

#include "controls/widgets/colorbutton.h"
#include "controls/widgets/segmentedcontrol.h"

#include <gtest/gtest.h>

TEST(WindowToolbar, LeavesOutButtonsWhereTheWindowIsNarrow)
{
    WindowToolbar toolbar;
    toolbar.show();
    const QWidget *const leastImportantFirst[] = {toolbar.viewer, toolbar.quickLook, toolbar.commands};
    int shownBefore = 3;
    for (int width = 1200; width > 200; width -= 20) {
        toolbar.resize(width, toolbar.height());
        const int shown = int(std::ranges::count_if(leastImportantFirst, &QWidget::isVisible));
        EXPECT_LE(shown, shownBefore);
        // With 2 shown, 0 >= 1 is false, so the viewer button is hidden and the other two are
        // visible.
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(leastImportantFirst[i]->isVisible(), i >= 3 - shown) << width;
        EXPECT_TRUE(toolbar.backForward->isVisible() && toolbar.viewStyles->isVisible());
        shownBefore = shown;
    }
    EXPECT_EQ(shownBefore, 0);
}
