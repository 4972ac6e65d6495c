#include "online/places/placecompletions.h"

#include "online/places/placesengine.h"

#include <QSet>
#include <ranges>

static auto fromNarrowest(PlaceName first)
{
    return std::ranges::subrange(
        std::ranges::find(placeTexts, first, &PlaceText::name), std::ranges::end(placeTexts));
}

static QString completionOf(const TavOnePlace &place, PlaceName name)
{
    QStringList texts;
    for (const PlaceText &wider : fromNarrowest(name))
        texts << place.*wider.name;
    while (!texts.isEmpty() && texts.last().isEmpty())
        texts.removeLast();
    return texts.join('|');
}

QStringList placeCompletions(const QString &typed, PlaceName name)
{
    QStringList completions;
    QSet<QString> known;
    for (const TavOnePlace &place : TavPlacesEngine::singleton().placesList()) {
        const QString &text = place.*name;
        if (text.isEmpty() || !text.contains(typed, Qt::CaseInsensitive))
            continue;
        const QString completion = completionOf(place, name);
        if (known.contains(completion))
            continue;
        known << completion;
        completions << completion;
    }
    return completions;
}

TavOnePlace placeOfCompletion(const QString &completion, PlaceName name)
{
    TavOnePlace place;
    place.*name = completion; // people may have typed "|" themselves
    if (!completion.contains('|'))
        return place;
    for (const TavOnePlace &listed : TavPlacesEngine::singleton().placesList()) {
        if ((listed.*name).isEmpty() || completionOf(listed, name) != completion)
            continue;
        for (const PlaceText &wider : fromNarrowest(name))
            place.*wider.name = listed.*wider.name;
        break;
    }
    return place;
}
