#pragma once

#include "catalog/records/geotagtext.h"
#include "catalog/records/iptcrecord.h"

// A place in the list of places. A text that is null is one that the place does not have; after the list was
// stored and read again it is empty.
struct TavOnePlace {
    QString location;
    QString city;
    QString state;
    QString country;
    std::optional<double> latitude; // in degrees
    std::optional<double> longitude;

    static TavOnePlace of(const GeotagText &place);
    GeotagText asText() const;

    // The same row, with all that it holds. Rows are found, changed and removed by this.
    bool operator==(const TavOnePlace &) const = default;
    // Alike in each text that both places have; so a country alone is equal to every city in it.
    bool isEqual(const TavOnePlace &other) const;
    QString namesKey() const; // the same for places whose four texts differ in case only
    bool hasName() const;

    bool placeContains(const QString &text, bool caseSensitive) const; // in one of its texts
    QString latitudeString() const; // for people; null without one
    QString longitudeString() const;
    QString xmlString() const; // a GeotagText
};

// Its four texts, from the narrowest to the widest, and those of an item.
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

// The file of places, also for exporting and importing. Each value stands as it is:
//     <placesList>
//     <place>
//         <location>Main & Sons</location>
//         ... city, state, country, and where there is one latitude and longitude
//     </place>
//     </placesList>
QByteArray encodePlaces(const QList<TavOnePlace> &places);
std::optional<QList<TavOnePlace>> decodePlaces(const QByteArray &file); // empty without a <placesList>
