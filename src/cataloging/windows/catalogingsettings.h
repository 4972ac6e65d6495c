#pragma once

#include <QtGlobal>

struct catSettingsBlock;

// The dialog with the options for cataloging once, or for one catalog.

bool catalogingSettings(catSettingsBlock &request); // false if people cancel; the request is then unchanged
void editSavedCatalogingPreferencesForCatalog(quint32 catalog);
