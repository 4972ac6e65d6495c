#pragma once

#include "catalog/records/geotagtext.h"
#include "catalog/records/iptcrecord.h"

// An entry in the list of places. Missing texts are null, but become empty when the list is saved and read
// again.
struct TavOnePlace {
    QString location;
    QString city;
    QString state;
    QString country;
    std::optional<double> latitude; // in degrees
    std::optional<double> longitude;

    static TavOnePlace of(const GeotagText &place);
    GeotagText asText() const;

    // Compares all values. Used to find, change and remove entries.
    bool operator==(const TavOnePlace &) const = default;
    // True if all texts that both places have are equal. So a country without a city matches every city in
    // it.
    bool isEqual(const TavOnePlace &other) const;
    QString namesKey() const; // equal for places whose four texts differ only in case
    bool hasName() const;

    bool placeContains(const QString &text, bool caseSensitive) const; // true if one of the texts contains it
    QString latitudeString() const; // formatted for people; null if there is none
    QString longitudeString() const;
    QString xmlString() const; // in the format of GeotagText
};

// The four texts of a place, from the most to the least specific, and the corresponding fields of items.
using PlaceName = QString TavOnePlace::*;
struct PlaceText {
    PlaceName name;
    IptcText::Code ofItem;
};
inline constexpr PlaceText placeTexts[] = {
    {&TavOnePlace::location, IptcText::SubLocation},
    {&TavOnePlace::city, IptcText::City},
    {&TavOnePlace::state, IptcText::State},
    {&TavOnePlace::country, IptcText::Country},
};

// The file format of the list of places, also used for import and export. Values are not escaped:
//     <placesList>
//     <place>
//         <location>Main & Sons</location>
//         ... city, state, country, and latitude and longitude if known
//     </place>
//     </placesList>
QByteArray encodePlaces(const QList<TavOnePlace> &places);
// Returns nothing if there is no <placesList>.
std::optional<QList<TavOnePlace>> decodePlaces(const QByteArray &file);
