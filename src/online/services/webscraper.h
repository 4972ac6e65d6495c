#pragma once

#include <QString>
#include <functional>

class QObject;

// Looks up a movie's audience rating. The Movie Database finds the movie by its file name and returns its
// IMDb number; the rating comes from IMDb's page. Does nothing without a key for The Movie Database.
class TavWebScraper {
public:
    static bool hasKey();

    // `name` has no suffix. Calls `answered` once, always later, unless `context` was deleted meanwhile.
    // `line` is a text to show: the rating, or why there is none. Several lookups can run at once.
    static void findIMDBRatingForVideoFilename(
        const QString &name, QObject *context, std::function<void(const QString &line)> answered);

    static QString filteredFileName(const QString &name); // returns the percent-encoded search words
    static QString ratingOnPage(const QString &page); // returns the digits, or null if there is no rating
};
