#pragma once

#include <QString>
#include <functional>

class QObject;

// Looks up what the audience thinks of a film: The Movie Database finds it by the name of its file and knows
// its number in IMDb, whose page has the rating. Without an account's key nobody is asked.
class TavWebScraper {
public:
    static bool hasKey();

    // The name comes without its suffix. Answers once and later, unless the context is gone by then, with a
    // line for people: the rating, or why there is none. Each lookup is on its own.
    static void findIMDBRatingForVideoFilename(
        const QString &name, QObject *context, std::function<void(const QString &line)> answered);

    static QString filteredFileName(const QString &name); // the words to search for, percent-encoded
    static QString ratingOnPage(const QString &page); // its digits; null: there is none
};
