/*
 * Opens the settings window, unticks and ticks one field in its tree, and checks that the stored
 * visibility and the notifications follow.
 */
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "inspector/inspectorsettings.h"
#include "inspector/sections/inspectorrows.h"

#include <QTreeWidget>
#include <gtest/gtest.h>

TEST(InspectorSettings, ShowCheckedFieldsAndAnnounceEachChangeOnce)
{
    VXInspectorSettingsController window;
    window.showGUI();
    auto *choices = window.findChild<QTreeWidget *>();
    QTreeWidgetItem *xmp = choices->findItems("XMP", Qt::MatchStartsWith).value(0);
    ASSERT_TRUE(xmp && xmp->isExpanded());
    EXPECT_EQ(choices->topLevelItemCount(), 12);
    EXPECT_EQ(xmp->childCount(), 35);

    int told = 0;
    QObject observer;
    Notifications::center().observe(Notify::InspectorSettingsChanged, &observer, [&] { ++told; });
    QTreeWidgetItem *keywords = xmp->child(1);
    keywords->setCheckState(0, Qt::Unchecked);
    // The visibility is asked for by ID, which ties this second child of the XMP branch to the
    // keywords row.
    EXPECT_FALSE(sectionVisible("XMPKeywordsID"));
    keywords->setCheckState(0, Qt::Checked);
    EXPECT_TRUE(sectionVisible("XMPKeywordsID"));
    // One change each way makes two notifications, so parent entries must not add their own.
    EXPECT_EQ(told, 2);
    // Forgets the stored choice, so that later tests find the default again.
    visibilityPreference("XMPKeywordsID").reset();
}
