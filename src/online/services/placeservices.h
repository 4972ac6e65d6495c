#pragma once

#include "catalog/records/geotagtext.h"

#include <QObject>
#include <functional>
#include <memory>
#include <optional>

// Asks GeoNames and Nominatim about places, by the rules of both: without an account GeoNames is not asked,
// and Nominatim hears from us at most once a second, and never for a key that somebody types. Whoever shows
// what Nominatim has found credits it there: "© OpenStreetMap contributors". Positions are in degrees.

struct FoundPlace {
    QString name; // each may be missing
    QString town;
    QString country;
    ExifPosition position;

    QString title() const; // name, town, country
};

struct PlaceAddress {
    GeotagText names; // its position is not set
    QString pointOfInterest;
};

struct EncyclopediaArticle { // plain texts
    QString title;
    QString summary;
    QString link; // empty unless it is a web page
    std::optional<double> kilometres;
};

template <typename Found>
struct PlaceAnswer {
    Found found; // nothing in it may also mean that the service knows none
    QString trouble; // why there is no answer, for people; empty: there is one
};

// One question at a time: a new one, cancel() and the end of this object each drop the former, whose answer
// is then never heard. Any other answer comes once and later. Main thread.
class PlaceQuestion {
public:
    template <typename Found>
    using Answered = std::function<void(const PlaceAnswer<Found> &)>;

    // Nominatim. A text that isGPSGeotagString() is a position already and needs no question.
    void findPlaces(const QString &text, Answered<QList<FoundPlace>> answered);
    void findAddress(const ExifPosition &position, Answered<PlaceAddress> answered);

    // GeoNames
    void findNearestPlace(const ExifPosition &position, Answered<FoundPlace> answered);
    void findArticles(const ExifPosition &position, const QString &language,
        Answered<QList<EncyclopediaArticle>> answered); // a language as "en"

    void cancel() { m_current.reset(); }
    bool isWaiting() const { return m_current != nullptr; }

private:
    template <typename Found>
    std::function<void(const PlaceAnswer<Found> &)> unlessDropped(Answered<Found> answered);

    std::shared_ptr<QObject> m_current; // ends its request when it goes
};

// Asks GeoNames where a place lies, 0 in both for nowhere. Answers later, unless the context is gone by then;
// with nothing when the service does not answer in time.
void gpsGetLocationForName(const QString &name, QObject *context,
    std::function<void(std::optional<ExifPosition>)> answered, int timeLimitMs = 10'000);
