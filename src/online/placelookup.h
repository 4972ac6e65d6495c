#pragma once

#include <QString>
#include <functional>
#include <optional>

class QObject;

// In degrees; 0 in both stands for no place.
struct PlacePosition {
    double latitude = 0;
    double longitude = 0;
};

// Asks the GeoNames service (preferences `geoNamesAddress` and `geoNamesUserName`) where a place lies,
// without waiting for it. `answered` is called later, unless the context is gone by then; with nothing when
// the service does not answer in time. Without an account nothing is sent.
void gpsGetLocationForName(const QString &name, QObject *context,
    std::function<void(std::optional<PlacePosition>)> answered, int timeLimitMs = 10'000);
