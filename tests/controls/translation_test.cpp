/*
 * Checks that tokens such as "##1" in a window are replaced by texts from a string table. The
 * window holds one control of each kind, with a token where that kind keeps its text, and is
 * translated twice with different flags.
 */
#include "controls/commands/translation.h"
#include "core/text/texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTabWidget>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <gtest/gtest.h>

TEST(Translation, ReplacesTheTokensInEveryControl)
{
    QWidget window;
    // The title must end up equal to the plain label "##2", so the dots go with the token.
    window.setWindowTitle("##2...");
    auto layout = new QVBoxLayout(&window);
    auto group = new QGroupBox("##1");
    auto inner = new QVBoxLayout(group);
    auto label = new QLabel("##2");
    auto check = new QCheckBox("##1");
    auto choice = new QComboBox;
    choice->addItems({"##1", "A"});
    auto field = new QLineEdit;
    field->setPlaceholderText("##2");
    auto list = new QTreeWidget;
    list->setHeaderLabels({"##1"});
    // Adding them to the layout makes them children of the group, and so part of the window that
    // is translated.
    for (QWidget *widget : std::initializer_list<QWidget *>{label, check, choice, field, list})
        inner->addWidget(widget);
    layout->addWidget(group);

    translateWindow(&window, false);
    const QString first = StringFromTable(1100, 1), second = StringFromTable(1100, 2);
    // Comparing proves little if the table has no such text, so a result that starts with "STR#"
    // is ruled out first.
    EXPECT_FALSE(first.startsWith("STR#"));
    EXPECT_EQ(window.windowTitle(), second);
    EXPECT_EQ(group->title(), first);
    EXPECT_EQ(label->text(), second);
    EXPECT_EQ(check->text(), first);
    EXPECT_EQ(choice->itemText(0), first);
    // Text without a token stays as it is.
    EXPECT_EQ(choice->itemText(1), "A");
    EXPECT_EQ(field->placeholderText(), second);
    EXPECT_EQ(list->headerItem()->text(0), first);

    // The tokens are gone by now; with true, the title is set to another string whatever it was.
    translateWindow(&window, true);
    EXPECT_EQ(window.windowTitle(), uGetUnicodeString(11));
}
