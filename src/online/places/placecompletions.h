#pragma once

#include "online/places/oneplace.h"

#include <QStringList>

// Suggestions while people type the name of a place: all listed places that contain the text. Each is
// followed by its less specific texts after "|", so choosing a city also fills in the state and country.
QStringList placeCompletions(const QString &typed, PlaceName name);
// Returns the texts that a suggestion fills in. Null texts mean that the field stays unchanged.
TavOnePlace placeOfCompletion(const QString &completion, PlaceName name);
