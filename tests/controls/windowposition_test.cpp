#include "controls/dialogs/windowposition.h"

#include <QWidget>
#include <gtest/gtest.h>

TEST(WindowPosition, ComesBackWhereAScreenIs)
{
    const QPoint start(11, 22);
    for (const auto &[saved, expected] :
        {std::pair{QPoint(120, 80), QPoint(120, 80)}, {QPoint(), start}, {QPoint(90'000, 80), start}}) {
        QWidget before, after;
        before.move(saved);
        saveWindowPos(&before, "testWindow");
        after.move(start);
        restoreWindowPos(&after, "testWindow");
        EXPECT_EQ(after.pos(), expected);
    }
}
