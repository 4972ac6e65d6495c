/*
 * Checks the life of tool windows: when they are made, where they reopen, what they are told and
 * which keys they obey. The fixture plays the program, with a list that makes the sample window on
 * command and a start or restart that replaces this list. State passes from one run to the next
 * through preferences only. The last two tests need no list and use small windows of their own.
 */
#include "controls/dialogs/toolwindowlist.h"

#include "controls/commands/commands.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <gtest/gtest.h>

namespace {
// Writes down the notices it gets, in order, so that a test can compare them as one string.
class SampleTool : public ToolWindow {
public:
    static constexpr Keys keys = {"sampleToolFrame", "sampleToolWO"};
    // A QPointer turns null when its window is destroyed, so it also tells whether a window exists
    // at all.
    static inline QPointer<SampleTool> made;

    SampleTool()
        : ToolWindow(keys)
    {
        resize(200, 100);
        made = this;
    }

    QString heard;

private:
    void appWillTerminate() override { heard += "quit "; }
    void databaseWillLoad() override { heard += "unload "; }
    void databaseLoaded() override { heard += "loaded "; }
};

class ToolWindows : public testing::Test {
protected:
    ToolWindows() { start(); }
    ~ToolWindows() override
    {
        // The list and its windows go first, so that nothing is left that could store these values
        // again after the reset.
        list.reset();
        // The frame is kept as four separate numbers, whose keys start with the frame key of the
        // tool.
        for (const char *key : {"Frame.x", "Frame.y", "Frame.width", "Frame.height", "WO"})
            Pref<int>(QString("sampleTool") + key).reset();
    }

    void start()
    {
        // Emplacing destroys the old list together with its window. Called alone, without the
        // notice that restart() posts, this acts like a crash.
        list.emplace(std::vector{ToolWindowList::row<SampleTool>("showSample", Text::Files, "F7")});
        list->reOpen();
    }
    void restart()
    {
        Notifications::center().post(Notify::Quitting);
        start();
    }

    std::optional<ToolWindowList> list;
    // Bound to the static pointer itself, so it follows each window that is made later.
    const QPointer<SampleTool> &window = SampleTool::made;
};
}

TEST_F(ToolWindows, ReopenWhereTheyWere)
{
    EXPECT_FALSE(window) << "made only when wanted";
    ASSERT_TRUE(Commands::run("showSample"));
    EXPECT_EQ(window->size(), QSize(200, 100));
    window->move(120, 80);
    window->resize(300, 150);
    restart();
    ASSERT_TRUE(window && window->isVisible());
    EXPECT_EQ(QRect(window->pos(), window->size()), QRect(120, 80, 300, 150));

    // Wider than the screen: the width must be cut when the window reopens, while the height of
    // 170 stays.
    window->resize(9000, 170);
    window->close();
    restart();
    EXPECT_FALSE(window);
    Commands::run("showSample");
    // No notice of quitting was posted, so the window can reopen only if its being open was stored
    // as soon as it opened.
    start(); // the program has crashed
    ASSERT_TRUE(window && window->isVisible());
    EXPECT_EQ(window->size(), QSize(window->screen()->availableSize().width(), 170));

    restart();
    window->hide(); // as FloatingPanel does to get in front of another window
    window->show();
    start();
    ASSERT_TRUE(window && window->isVisible());
    window->close();
    // Closing must be stored at once too, unlike the hiding above.
    start();
    EXPECT_FALSE(window);
}

TEST_F(ToolWindows, ExistOnlyOnceAndAreToldOfReloadingAndQuitting)
{
    QMenu menu;
    list->addTo(&menu);
    ASSERT_EQ(menu.actions().size(), 1);
    EXPECT_EQ(menu.actions()[0]->shortcut(), QKeySequence("F7"));
    menu.actions()[0]->trigger();
    window->close();
    for (const auto &name : {Notify::DatabaseWillLoad, Notify::DatabaseLoaded, Notify::Quitting})
        Notifications::center().post(name);
    menu.actions()[0]->trigger();
    EXPECT_TRUE(window->isVisible());
    // All three notices in one string show that closing kept the same window, and that it is told
    // of them while closed.
    EXPECT_EQ(window->heard, "unload loaded quit ");
}

TEST_F(ToolWindows, CanBeClosedByTheirOwnCommand)
{
    // Replaces the list from the fixture, whose command only opens.
    list.emplace(std::vector{ToolWindowList::toggle<SampleTool>("toggleSample", Text::Files)});
    for (const bool isOpen : {true, false, true}) {
        ASSERT_TRUE(Commands::run("toggleSample"));
        EXPECT_EQ(window->isVisible(), isOpen);
        EXPECT_EQ(Commands::state("toggleSample").checked, isOpen);
    }
}

TEST(ToolWindow, CanHandleKeysLikeADialog)
{
    struct Question : ToolWindow {
        Question()
            : ToolWindow(Keys())
            , find("Find", this)
            , other("Choose", this)
            , cancel("Cancel", this)
        {
            // Return presses the first of these and Escape the second, but a button with the focus
            // takes Return for itself.
            setDialogButtons(&find, &cancel);
            for (QPushButton *button : {&find, &other, &cancel})
                connect(
                    button, &QPushButton::clicked, this, [this, button] { pressed += button->text() + ' '; });
        }
        QString pressed;
        // As members they are destroyed before the base class and leave their parent in time;
        // otherwise it would delete them again.
        QPushButton find, other, cancel;
    } question;
    QTest::keyClick(&question, Qt::Key_Return);
    for (QPushButton *focused : {&question.other, &question.cancel}) {
        focused->setFocus();
        QTest::keyClick(focused, Qt::Key_Return);
    }
    question.other.setFocus();
    QTest::keyClick(&question.other, Qt::Key_Escape);
    EXPECT_EQ(question.pressed, "Find Choose Cancel Cancel ");
}

TEST(ToolWindow, CanCloseWithEscape)
{
    struct Settings : ToolWindow {
        Settings()
            : ToolWindow(Keys())
            , box(this)
        {
            letEscapeClose();
        }
        QComboBox box;
    } settings;
    settings.box.addItems({"Light", "Dark"});
    settings.showGUI();
    settings.box.showPopup();
    // The key goes to the open list, which must use it up; only the next Escape reaches the
    // window.
    QTest::keyClick(settings.box.view(), Qt::Key_Escape);
    EXPECT_TRUE(settings.isVisible()) << "only the menu closes";
    QTest::keyClick(&settings.box, Qt::Key_Escape);
    EXPECT_FALSE(settings.isVisible());
}
