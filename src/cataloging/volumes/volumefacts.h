#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/request/settings.h"

#include <QImage>

// What a catalogue says about itself and its volume.

QString sourceName(const catSettingsBlock &request); // of the volume or folder, as people see it
// The one that people gave the folder or its volume; null without one.
QImage caIconForCatalogingProcess(const catSettingsBlock &request);

void describeSource(const catSettingsBlock &request, NewCatalog &catalog);
void describeContents(const catSettingsBlock &request, quint64 totalSize, NewCatalog &catalog);
// For a new catalogue that is going to be kept: one uses up a number, the other may write to the volume.
void giveSerialNumber(NewCatalog &catalog);
void bindToVolume(const catSettingsBlock &request, NewCatalog &catalog);
