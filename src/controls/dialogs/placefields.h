#pragma once

#include "catalog/records/fields.texts.h"
#include "catalog/records/geotagtext.h"
#include "catalog/records/iptcrecord.h"

// The parts of a place name, from the smallest area to the largest: their titles in dialogs and the fields
// where items store them.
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
