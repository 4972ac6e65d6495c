#pragma once

#include "catalog/records/geotagtext.h"

#include <QObject>
#include <functional>
#include <memory>
#include <optional>

// Asks GeoNames and Nominatim about places, and follows their rules. GeoNames is used only if people have an
// account. Nominatim gets at most one request per second, and none while people are typing. Wherever its
// results are shown, credit "© OpenStreetMap contributors". Positions are in degrees.

struct FoundPlace {
    QString name; // any of these can be missing
    QString town;
    QString country;
    ExifPosition position;

    QString title() const; // name, town, country
};

struct PlaceAddress {
    GeotagText names; // without a position
    QString pointOfInterest;
};

struct EncyclopediaArticle { // all values are plain text
    QString title;
    QString summary;
    QString link; // empty unless it's the address of a web page
    std::optional<double> kilometres;
};

template <typename Found>
struct PlaceAnswer {
    Found found; // can also be empty because the service found nothing
    QString trouble; // a message for people if there is no answer; otherwise empty
};

// Handles one request at a time. A new request, cancel() and the destructor drop the previous one, so that
// its callback is never called. Otherwise, the callback is called once, always after the function has
// returned. Use this on the main thread.
class PlaceQuestion {
public:
    template <typename Found>
    using Answered = std::function<void(const PlaceAnswer<Found> &)>;

    // These ask Nominatim. If isGPSGeotagString() is true for the text, it already is a position and needs no
    // request.
    void findPlaces(const QString &text, Answered<QList<FoundPlace>> answered);
    void findAddress(const ExifPosition &position, Answered<PlaceAddress> answered);

    // These ask GeoNames.
    void findNearestPlace(const ExifPosition &position, Answered<FoundPlace> answered);
    void findArticles(const ExifPosition &position, const QString &language,
        Answered<QList<EncyclopediaArticle>> answered); // a language code such as "en"

    void cancel() { m_current.reset(); }
    bool isWaiting() const { return m_current != nullptr; }

private:
    template <typename Found>
    std::function<void(const PlaceAnswer<Found> &)> unlessDropped(Answered<Found> answered);

    std::shared_ptr<QObject> m_current; // deleting it cancels the request
};

// Asks GeoNames for the position of a place. The callback gets 0 for both coordinates if there is no such
// place, and nothing if the service doesn't answer in time. It is called later, unless `context` was deleted
// meanwhile.
void gpsGetLocationForName(const QString &name, QObject *context,
    std::function<void(std::optional<ExifPosition>)> answered, int timeLimitMs = 10'000);
