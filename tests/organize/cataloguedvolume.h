/*
 * Test fixture that catalogues freshly written files and hands out their items by path, with
 * alerts collected on the shared bench.
 */
#pragma once

#include "cataloging/workbench/workbench.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/modelservices.h"

#include <gmock/gmock.h>

// A volume that is really catalogued.
class OnCataloguedVolume : public testing::Test {
protected:
    void catalogue(const QStringList &files, bool withChecksums = false)
    {
        // Each file holds its own path as text, so b/c contains the three bytes b/c and different
        // paths differ in content.
        for (const QString &file : files)
            bench.write(file, file.toUtf8());
        catSettingsBlock request = bench.request();
        request.fileCheck = withChecksums;
        stored = bench.catalog(request);
        catalog = VextalItem::itemWithCatalog(stored->id());
    }

    ItemList items(const QStringList &paths) const
    {
        // Items come in the order of the paths, and a repeated path gives a repeated item.
        ItemList list;
        for (const QString &path : paths)
            list << itemAt(catalog, path);
        return list;
    }

    QStringList messages() // since the last question
    {
        QStringList shown;
        for (const Alert &alert : std::exchange(bench.alerts, {}))
            shown << alert.message;
        return shown;
    }

    Workbench bench;
    const ModelServices services;
    CatalogRef stored;
    ItemRef catalog;
};
