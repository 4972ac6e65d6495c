/*
 * Drives the shared command delegate against a real temporary library, so that a test can check
 * both the files on disk and their catalog entries. The delegate reads the fixture's selection
 * through a callback and reports items to show through others, which all end in one field.
 * Notifications that a test subscribes to are collected as text in the order they arrive.
 */
#pragma once

#include "catalog/fixtures/samplevolume.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/notifications.h"
#include "inspector/commands/vextaldelegate.h"

#include <QMenu>
#include <gmock/gmock.h>

// A mounted volume with its catalog, automatic answers to alerts, and a window whose selection the test can
// set.
class HubWindow : public testing::Test {
protected:
    HubWindow()
    {
        ItemWindowCalls calls;
        calls.activeSelection = [this] { return selection; };
        calls.selectInLibrary = calls.renameInLibrary =
            calls.showItemInCatalog = [this](const ItemRef &item) { shown = item; };
        hub.attachWindow(&window, nullptr, calls);
        window.show();
    }

    ItemList items(const QStringList &paths) const
    {
        ItemList list;
        for (const QString &path : paths)
            list << disk.at(path);
        return list;
    }

    void listenTo(std::initializer_list<NotificationName> notifications)
    {
        for (const NotificationName &name : notifications)
            Notifications::center().observe({name}, &window, [this, name] { heard << name.text; });
    }

    // Entries that share a command name are told apart by their tag. An action without data counts
    // as tag 0, and no match gives null.
    static QAction *action(const QMenu &menu, const QString &command, int tag = 0)
    {
        for (QAction *action : menu.actions()) {
            if (action->objectName() == command && action->data().toInt() == tag)
                return action;
        }
        return nullptr;
    }

    VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate();
    SampleLibrary library;
    SampleVolume disk{library,
        {{"Rome/a.jpg"}, {"Rome/b.jpg"}, {"Rome/Forum/c.jpg"}, {"Oslo/d.jpg"}, {"Oslo/d.xmp"},
            {"x.zip/in.txt"}, {"1.txt"}, {"2.txt"}, {"3.txt"}},
        [](NewCatalog &catalog) {
            // IDs start at 1 but slots at 0, so the record with ID 9 is written back to slot 8.
            for (const auto &[id, flags] :
                {std::pair<quint32, quint32>{9, ItemFlag::Archive | ItemFlag::ArchiveFile | 1},
                    {10, ItemFlag::Archive}}) {
                ItemRecord record = *catalog.data.record(id);
                record.flags |= flags;
                memSetItem(catalog.data.items, id - 1, &record);
            }
        }};
    // Members are initialised in the order of declaration, so this list is taken after the disk
    // has its files and before a test changes them.
    const QStringList allFiles = disk.filesOnDisk();
    AnsweredAlerts alerts;
    ItemList selection;
    ItemRef shown;
    QStringList heard;
    QWidget window;
};
