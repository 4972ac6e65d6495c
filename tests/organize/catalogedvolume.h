/*
 * Test fixture that writes files to a workbench, catalogs them and looks items up by path in the
 * result. Disk images have to be written before makeCatalog to be part of the catalog, and items
 * needs a catalog made first.
 */
#pragma once

#include "cataloging/workbench/workbench.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/modelservices.h"
#include "core/files/fileengine.h"

#include <QProcess>
#include <gmock/gmock.h>

// A real volume and its catalog.
class OnCatalogedVolume : public testing::Test {
protected:
    void makeCatalog(const QStringList &files, bool withChecksums = false)
    {
        for (const QString &file : files)
            bench.write(file, file.toUtf8());
        catSettingsBlock request = bench.request();
        request.fileCheck = withChecksums;
        request.diskImages = true;
        stored = bench.catalog(request);
        catalog = VextalItem::itemWithCatalog(stored->id());
    }

    void writeDiskImage(const QString &name, const QStringList &members)
    {
        // The tree is deleted on return, which is late enough because execute waits for the
        // program to end. A failed assertion leaves just this helper, and the test goes on.
        const QTemporaryDir tree;
        for (const QString &member : members)
            ASSERT_EQ(feSaveFile(tree.filePath(member), member.toUtf8()), 0);
        ASSERT_EQ(QProcess::execute("genisoimage", {"-quiet", "-R", "-o", bench.path(name), tree.path()}), 0);
    }

    ItemList items(const QStringList &paths) const
    {
        ItemList list;
        for (const QString &path : paths)
            list << itemAt(catalog, path);
        return list;
    }

    QStringList messages() // those since the last call
    {
        QStringList shown;
        // Swapping in an empty list means an alert is reported once.
        for (const Alert &alert : std::exchange(bench.alerts, {}))
            shown << alert.message;
        return shown;
    }

    Workbench bench;
    const ModelServices services;
    CatalogRef stored;
    ItemRef catalog;
};
