/*
 * Runs one search twice, first undisturbed and then with the catalog's update mark renewed while
 * comments are being matched, and expects the second to return no result and alert the user.
 */
#include "catalog/changes/fieldsearch.h"

#include "catalog/contents/updatemark.h"
#include "catalog/fixtures/samplevolume.h"
#include "core/text/common.texts.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

TEST(FieldSearch, FindsNothingInACatalogUpdatedDuringTheSearch)
{
    const SampleLibrary library;
    const ItemRef disk = library.add("Disk", {{"a.txt"}, {"b.txt"}});
    storeField(itemAt(disk, "b.txt"), ItemField::Comment, "sea", ItemFlag::HasComment);
    const AnsweredAlerts alerts;
    const auto update = [&] {
        const auto renew = [](dbmemCatBlock &, CatalogFields &fields) {
            UpdateMark::renew(fields);
            return 0;
        };
        EXPECT_EQ(CatalogList::singleton().find(disk->itemID())->editFields(renew), 0);
    };
    for (const bool isUpdated : {false, true}) {
        const auto matches = [&](const QByteArrayView &comment) {
            // This needs findItems to match on another thread while the main one handles events,
            // since a blocking call from a thread to itself would deadlock. Blocking also ensures
            // that the update is complete before matching goes on.
            if (isUpdated)
                QMetaObject::invokeMethod(qApp, update, Qt::BlockingQueuedConnection);
            return comment == "sea";
        };
        const auto found = findItems({Text::Name, Text::Name, {{ItemField::Comment, matches}}});
        EXPECT_EQ(found ? namesOf(*found) : QStringList(), isUpdated ? QStringList() : QStringList("b.txt"));
        EXPECT_EQ(found.has_value(), !isUpdated);
    }
    // The list covers both passes, so the undisturbed search must not have alerted.
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown[0].message.contains("Disk"));
}
