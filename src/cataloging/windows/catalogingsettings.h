#pragma once

#include <QtGlobal>

struct catSettingsBlock;

// The dialog with the options of one run, or of one catalogue.

bool catalogingSettings(catSettingsBlock &request); // false: people cancel, and it is as it was
void editSavedCatalogingPreferencesForCatalog(quint32 catalog);
