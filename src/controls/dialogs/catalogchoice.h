#pragma once

#include "catalog/items/itemref.h"
#include "core/base/hook.h"

#include <QString>
#include <optional>

class QWidget;

// What a window wants from the catalog selector.
struct CatalogChoice {
    ItemList selected = {}; // catalogs and catalog folders that are selected at first
    QString prompt = {}; // null for the usual prompt
    bool canSelectFolders = true; // selecting a folder selects the catalogs in it
    bool canSelectMultipleCatalogs = true;
    // The preference that remembers which catalog folders are open. If empty, all of them are open.
    QString savedOpenFolderPrefKey = {};
};

// Lets people choose catalogs from their library. Main thread.
class CatalogSelector : public Hook<CatalogSelector> {
public:
    // Shows a dialog that blocks only `window`, and returns when it is closed. Each catalog is listed once.
    // The list is empty if people selected nothing; there is none if they canceled.
    virtual std::optional<ItemList> displayCatSelection(QWidget * /*window*/, const CatalogChoice &)
    {
        return {};
    }

protected:
    CatalogSelector() = default;
};
