/*
 * Checks that the application copes when a widget is deleted during a drag, and that other widgets
 * can still refuse or accept it. The events are sent by hand in a process of their own, whose exit
 * code is the result.
 */
#include "app/application.h"

#include <QLineEdit>
#include <QMimeData>
#include <gtest/gtest.h>

[[noreturn]] static void dragOverAWidgetThatGoesAway()
{
    qApp->~QApplication(); // the tests' own; this process ends before anybody needs it
    int count = 1;
    char name[] = "test", *arguments[] = {name, nullptr};
    VXApplication application(count, arguments);

    QMimeData data;
    data.setText("dragged");
    const auto send = [&]<class Event>(QWidget *widget) {
        Event event(QPoint(), Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(widget, &event);
    };
    QLineEdit stays, refuses;
    refuses.setReadOnly(true);
    auto *goes = new QLineEdit;
    send.operator()<QDragEnterEvent>(goes);
    delete goes;
    send.operator()<QDragEnterEvent>(&refuses);
    send.operator()<QDragMoveEvent>(&refuses);

    // A QLineEdit inserts dropped text, so its content shows whether all three events arrived.
    send.operator()<QDragEnterEvent>(&stays);
    send.operator()<QDragMoveEvent>(&stays);
    send.operator()<QDropEvent>(&stays);
    // Ends without running destructors, as the first application is already destroyed and must not
    // be destroyed again.
    std::_Exit(stays.text() == "dragged" ? EXIT_SUCCESS : EXIT_FAILURE);
}

TEST(Application, ADragOutlivesTheWidgetItWasOver)
{
    // Starts the test program anew for the child process, instead of going on in a mere fork.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(dragOverAWidgetThatGoesAway(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}
