/*
 * Checks what alerts say, which buttons they offer and what their callers get back. The fixture
 * installs a handler that answers in place of a person and keeps the last alert for comparison.
 * Without a call of answerWith() nobody answers, which some tests use on purpose. The tests go
 * from error texts to calls from other threads, fatal errors and confirmations.
 */
#include "catalog/database/database.texts.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "metadata/client/client.texts.h"
#include "support/alertanswers.h"

#include <QCoreApplication>
#include <QTimer>
#include <gtest/gtest.h>
#include <thread>

// Answers every alert with the same button and remembers the last one.
class Alerts : public testing::Test {
protected:
    void answerWith(int button)
    {
        // Runs in place of the alert, so it can check that even alerts from other threads arrive
        // on the main thread, as modal ones.
        m_answers.emplace([this, button](const Alert &alert) {
            EXPECT_TRUE(RunLoop::isMainThread());
            EXPECT_TRUE(RunLoop::isModal());
            shown = alert;
            // Buttons count from 1000, so the second one is 1001.
            return 1000 + button;
        });
    }

    Alert shown;

private:
    // Emplacing removes the old handler before it installs the next, and the last one goes with
    // the fixture.
    std::optional<Installed<AlertAnswers>> m_answers;
};

TEST_F(Alerts, ExplainEveryErrorAndShowItsNumber)
{
    answerWith(0);
    // Different codes can share a text, as -34 and 28 do for a full disk, but the number in
    // brackets remains the one passed in. Those behind the named E constants, such as 16 for
    // EBUSY, are Linux values.
    static const struct {
        qint32 code;
        const char *information;
    } errors[] = {
        {-43, "The file, folder or volume was not found. (-43)"},
        {-46, "You don't have permission for this item, or it is write-protected. (-46)"},
        {-34, "There is not enough free space on the disk. (-34)"},
        {28, "There is not enough free space on the disk. (28)"},
        {516, "An item with this name already exists. (516)"},
        {-1, "The operation did not succeed. (-1)"},
        {-45, "The item is locked or cannot be changed. (-45)"},
        {EBUSY,
            "It is in use right now: another computer may be saving it, or an update may be running. Try "
            "again in a moment. (16)"},
        {EFBIG, "The file would be larger than its volume or its format allows. (27)"},
        {EBADMSG, "The disk could not be read or written. (74)"}, // for example, a damaged folder
        {EUCLEAN, "The disk could not be read or written. (117)"},
        {Result::NewerVersion, "The catalog was written by a newer version of Tavrolind. (23004)"},
        {-7, "An unexpected error occurred. (-7)"}, // many failures share this number
        {22001, "An unexpected error occurred. (22001)"},
    };
    for (const auto &error : errors) {
        // The name contains "%@" and "%1", which must appear as they are and not be filled in as
        // placeholders.
        ioErrorNameRef(Text::ToSaveCatalog, error.code, "100%@ %1.txt");
        EXPECT_EQ(shown.information, error.information);
        EXPECT_EQ(shown.message, "Could not save the catalog.\n\n100%@ %1.txt");
        EXPECT_EQ(shown.style, AlertStyle::Critical);
    }
    // U+FFFD stands where bytes of the name couldn't be decoded, so the text must explain the name
    // instead.
    ioErrorNameRef(Text::ToSaveCatalog, Result::NoPath, u"M\uFFFDnchen.mov"_qs);
    EXPECT_TRUE(shown.information.startsWith("Its name isn't valid UTF-8")); // the file isn't missing
    ioError(Text::ToSaveCatalog, -1);
    EXPECT_EQ(shown.message, "Could not save the catalog.\n\n ");
}

TEST_F(Alerts, ReturnThePressedButtonToAnyThread)
{
    answerWith(1);
    EXPECT_EQ(TavRunAlertPanel("Quit?", "", "Cancel", "Quit"), 1001);
    EXPECT_EQ(shown.buttons, QStringList({"Cancel", "Quit"}));
    // -1 means no answer yet, as real answers aren't negative.
    std::atomic<int> answer = -1;
    std::thread worker([&] { answer = TavRunAlertPanel("Delete?", "", "Cancel", ""); });
    // The worker's alert is shown on the main thread, which must keep its event loop running.
    // Joining at once would leave both threads waiting for each other.
    while (answer < 0)
        RunLoop::runFor(0.001);
    worker.join();
    EXPECT_EQ(answer, 1001);
    EXPECT_EQ(shown.buttons, QStringList("Cancel"));
}

TEST_F(Alerts, WithNobodyThereAQuestionHasNoAnswer)
{
    EXPECT_EQ(displayMessage("Done"), 1000);
    // 0 is none of the buttons, so a caller can't take it for consent to delete.
    EXPECT_EQ(TavRunAlertPanel("Delete?", "", "Cancel", "Delete"), 0);
}

// For example, an error at startup, before the event loop runs.
TEST_F(Alerts, AFatalErrorQuitsTheProgramCleanly)
{
    answerWith(0);
    errorHandler(Text::HelperIsMissing, false);
    QTimer guard;
    guard.callOnTimeout([] { QCoreApplication::exit(1); });
    // The first alert isn't fatal, so the loop must still be running when this timer ends it with
    // code 1.
    guard.start(20);
    EXPECT_EQ(QCoreApplication::exec(), 1);
    // Now the timer is only a way out if quitting fails. QCoreApplication::exit() has no effect
    // before exec(), so the request made before the loop must be kept until it runs.
    guard.start(5000);
    errorHandler(Text::HelperIsMissing, true);
    EXPECT_EQ(QCoreApplication::exec(), 0);
}

TEST_F(Alerts, ConfirmReturnsTrueOnlyForTheAction)
{
    EXPECT_FALSE(confirm("Really?", {}, Text::Delete, Stakes::Low)) << "nobody is there";
    const struct {
        Stakes stakes;
        QStringList buttons;
        // Only with low stakes does the action come first; otherwise Cancel takes that place.
        AlertStyle style;
    } cases[] = {
        {Stakes::Low, {"Delete", "Cancel"}, AlertStyle::Informational},
        {Stakes::Usual, {"Cancel", "Delete"}, AlertStyle::Informational},
        {Stakes::High, {"Cancel", "Delete"}, AlertStyle::Critical},
    };
    for (const auto &[stakes, buttons, style] : cases) {
        for (const int button : {0, 1}) {
            answerWith(button);
            // The result must follow the button's meaning, not its position: button 0 is "Delete"
            // at low stakes and gives true, but "Cancel" at the others and gives false.
            EXPECT_EQ(confirm("Really?", "For good.", Text::Delete, stakes), buttons[button] == "Delete");
            EXPECT_EQ(shown.buttons, buttons);
            EXPECT_EQ(shown.style, style);
        }
    }
}
