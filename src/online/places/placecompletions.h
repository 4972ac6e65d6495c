#pragma once

#include "online/places/oneplace.h"

#include <QStringList>

// What people may mean who type a text of a place: those of the listed places that contain it, each with the
// wider texts of its place behind "|". So a city comes with its state and country.
QStringList placeCompletions(const QString &typed, PlaceName name);
// The texts that a completion stands for; null: it leaves that one as it is.
TavOnePlace placeOfCompletion(const QString &completion, PlaceName name);
