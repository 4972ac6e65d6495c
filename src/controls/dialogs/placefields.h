#pragma once

#include "catalog/records/fields.texts.h"
#include "catalog/records/geotagtext.h"
#include "catalog/records/iptcrecord.h"

// The names of a place, from the narrowest to the widest: their titles in dialogs, and where items keep them.
struct PlaceField {
    TextID title;
    QString GeotagText::*name;
    IptcText::Code ofItem;
};
inline constexpr PlaceField placeFields[] = {
    {Text::Location, &GeotagText::location, IptcText::SubLocation},
    {Text::City, &GeotagText::city, IptcText::City},
    {Text::StateOrProvince, &GeotagText::state, IptcText::State},
    {Text::Country, &GeotagText::country, IptcText::Country},
};
