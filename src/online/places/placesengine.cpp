#include "online/places/placesengine.h"

#include "catalog/database/database.h"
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
            TavLog(m_file.name() + " is not a list of places and won't be changed");
        m_places = places.value_or(Places());
        return places.has_value();
    };
}

const TavPlacesEngine::Places &TavPlacesEngine::placesList()
{
    static const Places none;
    return state() ? none : m_places;
}

Result TavPlacesEngine::state()
{
    return m_file.read(take());
}

bool TavPlacesEngine::fileIsLocked()
{
    return m_file.isLocked() || state() != Result::Ok;
}

bool TavPlacesEngine::autoAddNewPlacesToList()
{
    return Prefs::placesAutoAdd.get() && !fileIsLocked();
}

QString TavPlacesEngine::filePath() const
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    return database ? database->sharedDatabaseInfoFolder(false) + '/' + m_file.name() : QString();
}

// False if a text contains one of the file's tags, which would damage the list, because values aren't
// escaped.
static bool canBeStored(const TavPlacesEngine::Places &places)
{
    const auto hasTag = [](const TavOnePlace &place) { return place.placeContains("<", true); };
    return std::ranges::none_of(places, hasTag) || decodePlaces(encodePlaces(places)) == places;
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
        isSound = quint64(content.size()) <= largestList && canBeStored(*changed);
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

namespace {
// Quickly finds equal places among thousands. Two places are equal if all texts that both of them have match,
// so each place is stored once for every combination of its texts.
class EqualPlaces {
public:
    explicit EqualPlaces(const TavPlacesEngine::Places &places)
    {
        for (const TavOnePlace &place : places)
            add(place);
    }
    void add(const TavOnePlace &place)
    {
        const quint32 own = textsOf(place);
        for (quint32 shared = 0; place.hasName() && shared <= own; ++shared) {
            if ((shared & own) == shared)
                m_entries[own][shared] << keyOf(place, shared);
        }
    }
    bool contains(const TavOnePlace &place) const
    {
        const quint32 own = textsOf(place);
        for (quint32 other = 1; other < choices; ++other) {
            const QSet<QString> &entries = m_entries[other][own & other];
            if (!entries.isEmpty() && entries.contains(keyOf(place, own & other)))
                return true;
        }
        return false;
    }

private:
    static constexpr quint32 choices = 1 << std::size(placeTexts); // one bit for each text that isn't null

    static quint32 textsOf(const TavOnePlace &place)
    {
        quint32 texts = 0;
        for (size_t i = 0; i < std::size(placeTexts); ++i)
            texts |= quint32(!(place.*placeTexts[i].name).isNull()) << i;
        return texts;
    }
    static QString keyOf(const TavOnePlace &place, quint32 texts)
    {
        QString key;
        for (size_t i = 0; i < std::size(placeTexts); ++i) {
            if (texts >> i & 1)
                key += place.*placeTexts[i].name + QChar::Null;
        }
        return key;
    }

    QSet<QString> m_entries[choices][choices];
};
}

qsizetype TavPlacesEngine::addThose(
    const Places &added, const std::function<IsNew(const Places &)> &unlikeAny)
{
    qsizetype count = 0;
    const Result error = change([&](Places &places) {
        const IsNew isNew = unlikeAny(places);
        count = 0;
        for (const TavOnePlace &place : added) {
            if (!canBeStored({place}) || !isNew(place))
                continue;
            places << place;
            ++count;
        }
        return count > 0;
    });
    error.logFailure("adding places");
    return error ? 0 : count;
}

qsizetype TavPlacesEngine::addPlacesNoDuplicate(const Places &places)
{
    return addThose(places, [](const Places &list) -> IsNew {
        return [known = EqualPlaces(list)](const TavOnePlace &place) mutable {
            const bool isNew = !known.contains(place);
            if (isNew)
                known.add(place);
            return isNew;
        };
    });
}

bool TavPlacesEngine::addPlaceNoDuplicate(const TavOnePlace &place)
{
    return addPlacesNoDuplicate({place}) > 0;
}

qsizetype TavPlacesEngine::addLocations(const Places &places)
{
    return addThose(places, [](const Places &list) -> IsNew {
        QSet<QString> known;
        for (const TavOnePlace &place : list)
            known << place.namesKey();
        return [known](const TavOnePlace &place) mutable {
            const QString key = place.namesKey();
            const bool isNew = place.hasName() && !known.contains(key);
            if (isNew)
                known << key;
            return isNew;
        };
    });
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
