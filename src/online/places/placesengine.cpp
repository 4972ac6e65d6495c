#include "online/places/placesengine.h"

#include "catalog/items/itemplace.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "online/services/onlineprefs.h"

#include <QSet>

static constexpr quint64 largestList = 64 << 20;

TavPlacesEngine::TavPlacesEngine()
    : m_file("Places.xml", largestList)
{
}

TavPlacesEngine &TavPlacesEngine::singleton()
{
    static TavPlacesEngine engine;
    return engine;
}

SharedFile::Take TavPlacesEngine::take()
{
    return [this](const QByteArray &content) {
        const auto places = content.isEmpty() ? std::optional(Places()) : decodePlaces(content);
        if (!places)
            TavLog(m_file.name() + " is no list of places and stays as it is");
        m_places = places.value_or(Places());
        return places.has_value();
    };
}

const TavPlacesEngine::Places &TavPlacesEngine::placesList()
{
    static const Places none;
    return m_file.read(take()) ? none : m_places;
}

bool TavPlacesEngine::fileIsLocked()
{
    return m_file.isLocked() || m_file.read(take()) != Result::Ok;
}

// A text that holds a tag of the file would cut the list there.
static bool canBeStored(const TavPlacesEngine::Places &places, const QByteArray &encoded)
{
    return quint64(encoded.size()) <= largestList && decodePlaces(encoded) == places;
}

Result TavPlacesEngine::change(const std::function<bool(Places &)> &edit)
{
    std::optional<Places> changed;
    bool isSound = true;
    const Result error = m_file.change(take(), [&] {
        changed = m_places;
        if (!edit(*changed)) {
            changed.reset();
            return QByteArray();
        }
        const QByteArray content = encodePlaces(*changed);
        isSound = canBeStored(*changed, content);
        return isSound ? content : QByteArray();
    });
    if (error || !changed)
        return error;
    if (!isSound)
        return Result::BadParameter;
    m_places = std::move(*changed);
    Notifications::center().post(Notify::PlacesChanged);
    return Result::Ok;
}

Result TavPlacesEngine::replacePlace(const TavOnePlace &former, const TavOnePlace &place)
{
    bool isThere = false;
    const Result error = change([&](Places &places) {
        const qsizetype row = places.indexOf(former);
        isThere = row >= 0;
        if (isThere)
            places[row] = place;
        return isThere;
    });
    return error || isThere ? error : Result(Result::NotFound);
}

Result TavPlacesEngine::removePlaces(const Places &removed)
{
    return change([&](Places &places) {
        bool hasChanged = false;
        for (const TavOnePlace &place : removed)
            hasChanged |= places.removeOne(place);
        return hasChanged;
    });
}

bool TavPlacesEngine::addPlaceNoDuplicate(const TavOnePlace &place)
{
    bool isNew = false;
    const Result error = change([&](Places &places) {
        isNew = std::ranges::none_of(
            places, [&](const TavOnePlace &other) { return other.hasName() && other.isEqual(place); });
        if (isNew)
            places << place;
        return isNew;
    });
    error.logFailure("adding a place");
    return isNew && !error;
}

qsizetype TavPlacesEngine::addLocations(const Places &added)
{
    const auto keysOf = [](const Places &places) {
        QSet<QString> keys;
        for (const TavOnePlace &place : places)
            keys << place.namesKey();
        return keys;
    };
    const auto isUnknown = [](QSet<QString> &known, const TavOnePlace &place) {
        const QString key = place.namesKey();
        const bool isNew =
            place.hasName() && !known.contains(key) && canBeStored({place}, encodePlaces({place}));
        if (isNew)
            known << key;
        return isNew;
    };
    qsizetype count = 0;
    const Result error = change([&](Places &places) {
        count = 0;
        QSet<QString> known = keysOf(places);
        for (const TavOnePlace &place : added) {
            if (isUnknown(known, place)) {
                places << place;
                ++count;
            }
        }
        return count > 0;
    });
    error.logFailure("adding places");
    return error ? 0 : count;
}

bool TavPlacesEngine::addLocationFromVextalItemNoDuplicate(const VextalItem &item)
{
    return !fileIsLocked() && addLocations({TavOnePlace::of(placeOfItem(item))}) > 0;
}

bool TavPlacesEngine::mayAddLocationFromVextalItem(const VextalItem &item)
{
    return Prefs::placesAutoAdd.get() && addLocationFromVextalItemNoDuplicate(item);
}

Result TavPlacesEngine::savePlacesToPath(const QString &path)
{
    if (const Result error = m_file.read(take()))
        return error;
    return feSaveFile(path, encodePlaces(m_places));
}

Result TavPlacesEngine::readPlacesFileFromPath(const QString &path)
{
    QByteArray content;
    if (const int error = feLoadFile(path, &content, largestList))
        return error;
    const auto imported = decodePlaces(content);
    if (!imported)
        return Result::BadParameter;
    return change([&](Places &places) {
        places = *imported;
        return true;
    });
}
