#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/settings.h"

#include <QImage>

// Fill in what a catalog stores about itself and its volume.

QString sourceName(const catSettingsBlock &request); // the name of the volume or folder, as people see it
// The icon that people have given the folder or its volume. Null if they haven't.
QImage caIconForCatalogingProcess(const catSettingsBlock &request);

void describeSource(const catSettingsBlock &request, NewCatalog &catalog);
void describeContents(const catSettingsBlock &request, quint64 totalSize, NewCatalog &catalog);
// Call these only for a new catalog that will be kept. The first uses up a serial number, and the second can
// write to the volume.
void giveSerialNumber(NewCatalog &catalog);
void bindToVolume(const catSettingsBlock &request, NewCatalog &catalog);
