#pragma once

#include "catalog/items/itemref.h"
#include "core/base/hook.h"

#include <QString>
#include <optional>

class QWidget;

// What a window wants of the catalogue selector.
struct CatalogChoice {
    ItemList selected = {}; // at first: catalogues and catalogue folders
    QString prompt = {}; // null: the usual one
    bool canSelectFolders = true; // they stand for the catalogues in them
    bool canSelectMultipleCatalogs = true;
    // The preference that holds which catalogue folders people leave open. Without one, all are open.
    QString savedOpenFolderPrefKey = {};
};

// Lets people pick catalogues from their library. Main thread.
class CatalogSelector : public Hook<CatalogSelector> {
public:
    // Returns when the dialog has closed, which blocks `window` alone. Each catalogue comes once; none when
    // people have selected nothing. Empty when they cancel.
    virtual std::optional<ItemList> displayCatSelection(QWidget * /*window*/, const CatalogChoice &)
    {
        return {};
    }

protected:
    CatalogSelector() = default;
};
