/*
 * Checks which buttons the keys press in an alert, when it opens and closes, and how its texts and
 * buttons are laid out. Installed<AlertsInWindows> makes runAlert and ioError open windows while
 * it is in scope; other tests build an NSCustomAlert directly. Answers count from 1000 in the
 * order in which the buttons were given, wherever they are placed. A modal alert doesn't return
 * until it closes, so the tests queue their key presses and checks with timers beforehand.
 */
#include "controls/dialogs/customalert.h"

#include "catalog/database/database.texts.h"
#include "core/base/results.h"

#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QTextEdit>
#include <QTimer>
#include <gtest/gtest.h>

#include "controls/look/schemestyle.h"

// Presses a key in the alert that opens next.
static void pressSoon(int key)
{
    QTimer::singleShot(0, [key] {
        QWidget *alert = QApplication::activeModalWidget();
        ASSERT_TRUE(alert);
        QTest::keyClick(alert, Qt::Key(key));
    });
}

TEST(CustomAlert, KeysPressTheRightButtons)
{
    // Return presses the first button, and an alert without buttons still answers 1000. Escape
    // finds Cancel in any place, such as 1002 in the last row. Without a Cancel, two buttons give
    // the first one, and the three in the fourth row give the middle one.
    static const struct {
        QStringList buttons;
        int returnKey, escapeKey;
    } cases[] = {
        {{}, 1000, 1000},
        {{"Quit"}, 1000, 1000},
        {{"Keep", "Cancel"}, 1000, 1001},
        {{"Keep existing", "Keep both", "Replace"}, 1000, 1001},
        {{"Cancel", "Delete"}, 1000, 1000}, // Escape never deletes
        {{"Keep", "Empty the Catalog"}, 1000, 1000},
        {{"Keep existing", "Replace"}, 1000, 1000},
        {{"Skip folder", "Keep both"}, 1000, 1000},
        {{"OK", "Reconnect"}, 1000, 1000},
        {{"Save", "Delete", "Cancel"}, 1000, 1002},
    };
    const Installed<AlertsInWindows> alerts;
    for (const auto &test : cases) {
        const Alert alert{"Message", "Information", test.buttons};
        pressSoon(Qt::Key_Return);
        EXPECT_EQ(runAlert(alert), test.returnKey) << qPrintable(test.buttons.join(", "));
        pressSoon(Qt::Key_Escape);
        EXPECT_EQ(runAlert(alert), test.escapeKey) << qPrintable(test.buttons.join(", "));
    }
}

TEST(CustomAlert, OpensWhenPeoplePauseTyping)
{
    const Installed<AlertsInWindows> alerts;
    QLineEdit field;
    field.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&field));
    const QString sentence = "the sun sets at the beach";
    QTimer fingers;
    // Types one letter every 50 ms while no alert is open; the length of the text is the index of
    // the next letter. An alert that opened too early would be closed by Return at the next tick,
    // and the sentence would be incomplete when runAlert returns.
    fingers.callOnTimeout([&] {
        if (QWidget *alert = QApplication::activeModalWidget())
            QTest::keyClick(alert, Qt::Key_Return);
        else if (const qsizetype next = field.text().size(); next < sentence.size())
            QTest::keyClick(field.windowHandle(), sentence[next].toLatin1());
    });
    QTest::keyClick(field.windowHandle(), sentence[0].toLatin1());
    fingers.start(50);
    runAlert({"Could not write the metadata.", {}, {}});
    EXPECT_EQ(field.text(), sentence);
}

TEST(CustomAlert, ClosesOnceItsQuestionIsSettled)
{
    const Installed<AlertsInWindows> alerts;
    int looks = 0;
    Alert alert{"The folder was not found.", {}, {"Use Another", "Quit"}};
    // The first look lets the alert stay open and the second closes it without a button. The count
    // of 2 also shows that it isn't asked again afterward.
    alert.isSettled = [&] { return ++looks == 2; };
    EXPECT_EQ(runAlert(alert), AlertAnswer::NobodyThere);
    EXPECT_EQ(looks, 2);
}

TEST(CustomAlert, HasNoGapWhereAFailureNamesNoItem)
{
    const Installed<AlertsInWindows> alerts;
    QTimer::singleShot(0, [] {
        QWidget *alert = QApplication::activeModalWidget();
        ASSERT_TRUE(alert);
        // Compares the whole text, so a doubled space where an item's name could stand would fail.
        EXPECT_EQ(alert->findChild<QTextEdit *>()->toPlainText(), "Could not save the catalog.");
        QTest::keyClick(alert, Qt::Key_Return);
    });
    ioError(Text::ToSaveCatalog, Result::AccessDenied);
}

TEST(CustomAlert, PlacesButtonsFromTheRight)
{
    QWidget window;
    window.show();
    NSCustomAlert alert;
    alert.setMessageText("<b>R&D</b>");
    QPushButton *first = alert.addButtonWithTitle("Save & quit");
    QPushButton *second = alert.addButtonWithTitle("Save");
    QPushButton *third = alert.addButtonWithTitle("Discard");
    alert.setShowsSuppressionButton(true);
    int answer = 0;
    // Unlike runModal, this returns at once, and the answer arrives in the function when a button
    // is clicked.
    alert.beginSheetModalForWindow(&window, [&](int pressed) { answer = pressed; });
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&alert));
    EXPECT_GT(first->x(), second->x());
    EXPECT_GT(second->x(), third->x());
    // The first "&" marks S as the key of the button; the doubled one shows a real "&". The
    // message, in contrast, must appear exactly as given, with its tags as plain text.
    EXPECT_EQ(first->text(), "&Save && quit");
    EXPECT_EQ(alert.findChild<QTextEdit *>()->toPlainText(), "<b>R&D</b>");
    EXPECT_TRUE(alert.suppressionButton()->isVisible());
    third->click();
    EXPECT_EQ(answer, 1002);
}

// A name without spaces, and a list that is longer than the screen.
TEST(CustomAlert, LongTextsCanBeReadToTheEnd)
{
    NSCustomAlert alert;
    alert.setMessageText(QString(300, 'W'));
    alert.setInformativeText(QString("a line\n").repeated(300));
    QTimer::singleShot(0, [&] {
        const QList<QTextEdit *> texts = alert.findChildren<QTextEdit *>();
        ASSERT_EQ(texts.size(), 2);
        // The long name must wrap: it fits its field without scrolling and takes more than three
        // lines. The 300 lines below it have to scroll, or the alert would be higher than 700.
        EXPECT_LE(texts[0]->document()->size().height(), texts[0]->height());
        EXPECT_GT(texts[0]->height(), 3 * texts[0]->fontMetrics().height());
        EXPECT_LT(alert.height(), 700);
        alert.reject();
    });
    EXPECT_EQ(alert.runModal(), 1000);
}

TEST(CustomAlert, TheActionIsAlwaysTheRightmostButton)
{
    useSchemeStyle();
    for (const bool cancelIsDefault : {false, true}) {
        QWidget window;
        window.show();
        NSCustomAlert alert;
        // The button added first becomes the default. In the second round that is Cancel, and Copy
        // must still end up on the right.
        QPushButton *cancel = cancelIsDefault ? alert.addButtonWithTitle("Cancel") : nullptr;
        const QPushButton *action = alert.addButtonWithTitle("Copy");
        cancel = cancel ? cancel : alert.addButtonWithTitle("Cancel");
        alert.beginSheetModalForWindow(&window, [](int) {});
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&alert));
        EXPECT_GT(action->x(), cancel->x());
        EXPECT_EQ(cancel->isDefault(), cancelIsDefault);
        // The first button gets its first letter as its key. The other one also starts with C and
        // has to take its next letter, as in "C&opy" or "C&ancel".
        EXPECT_EQ(action->text() + cancel->text(), cancelIsDefault ? "C&opy&Cancel" : "&CopyC&ancel");
    }
}
