/*
 * Keeps a map from folder names to loaded plug-ins and answers questions about tags through the
 * active one. A query gets a shared pointer from active(), which fills the map on first use, and
 * then runs the engine without holding the mutex. If the engine throws, the query returns an empty
 * value. Adding an engine empties the map, so that the next call to active() loads everything
 * again, while threads that still use an old bundle keep it through their pointer.
 */
#include "mediatools/tagging/scenedetectorengine.h"

#include "core/base/datafolders.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/files/bundledfile.h"
#include "core/files/foldercopy.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"
#include "mediatools/tagging/enginebundle.h"
#include "mediatools/tagging/tagging.texts.h"

#include <QDir>
#include <cmath>
#include <stdexcept>

static const QString ownEngine = "Tavrolind.Augurelle";
static const Pref<QString> activeEngine{"activeTaggingEngine", ownEngine};

QSRSceneDetectorEngine &QSRSceneDetectorEngine::sharedController()
{
    // Never deleted, because threads may still use it when the program exits.
    static auto *const host = new QSRSceneDetectorEngine;
    return *host;
}

void QSRSceneDetectorEngine::loadWithin(const QString &folder)
{
    for (const QFileInfo &each : QDir(folder).entryInfoList({"*.Augurelle"}, QDir::Dirs)) {
        const auto bundle = std::make_shared<EngineBundle>(each.filePath());
        if (bundle->isLoaded())
            m_bundles[each.fileName()] = bundle;
        else
            TavLog("the tagging engine " + each.filePath() + " was not loaded: " + bundle->errorString());
    }
}

// Needs m_mutex to be held. The flag is set even if nothing can be loaded, so that failed bundles
// aren't tried again on each call, but only after addEngineFrom() has reset it.
void QSRSceneDetectorEngine::loadAll()
{
    if (m_isLoaded)
        return;
    m_isLoaded = true;
    // The library lies directly in its bundle, so ".." is the folder that holds the bundles. Ours
    // come first, so an added bundle with the same folder name replaces ours in the map.
    if (const QString own = bundledFilePath(ownEngine + "/augurelle.so"); !own.isNull())
        loadWithin(QFileInfo(own).dir().filePath(".."));
    if (const QString added = copyPluginsFolderPath(); !added.isNull())
        loadWithin(added);
}

QSRSceneDetectorEngine::Bundle QSRSceneDetectorEngine::active()
{
    const QMutexLocker lock(&m_mutex);
    loadAll();
    // If the chosen engine isn't loaded, ours is used instead. The preference stays as it is, so
    // the choice takes effect again once that engine can be loaded.
    for (const QString &id : {activeEngine.get(), ownEngine}) {
        if (const auto found = m_bundles.find(id); found != m_bundles.end())
            return found->second;
    }
    return {};
}

QList<QSRSceneDetectorEngine::Engine> QSRSceneDetectorEngine::engines()
{
    // Must come before the lock below, because active() locks the same mutex, which isn't
    // recursive. It also fills the map that is copied there.
    const Bundle chosen = active();
    std::map<QString, Bundle> bundles;
    {
        const QMutexLocker lock(&m_mutex); // don't hold the lock while plug-in code runs
        bundles = m_bundles;
    }
    QList<Engine> engines;
    for (const auto &[id, bundle] : bundles) {
        Engine facts = bundle->with([](TavrolindAIProtocol &engine) {
            QStringList tags = engine.listOfSupportedTags();
            tags.removeAll(QString());
            return Engine{{}, engine.engineNameForDisplay(), engine.pluginVersion(), int(tags.size()), false};
        });
        facts.id = id;
        // An engine that throws gives default facts, so it is still listed, with its ID as the
        // name and no tags.
        if (facts.name.isEmpty())
            facts.name = id;
        facts.isActive = bundle == chosen;
        engines << facts;
    }
    return engines;
}

void QSRSceneDetectorEngine::makeActive(const QString &id)
{
    activeEngine.set(id);
    Notifications::center().post(Notify::TaggingEnginesChanged);
}

bool QSRSceneDetectorEngine::isEngine(const QString &folder)
{
    return EngineBundle::isBundle(folder);
}

bool QSRSceneDetectorEngine::addEngineFrom(const QString &folder)
{
    // Without cleanPath(), a path that ends with a slash would give an empty name.
    const QString name = QFileInfo(QDir::cleanPath(folder)).fileName();
    const QString plugins = copyPluginsFolderPath();
    if (plugins.isNull() || !isEngine(folder)
        || !confirm(Text::AddTaggingEngineQuestion(name), Text::AboutTaggingEngines(), Text::Add))
        return false;
    // If the folder is a link, the real folder is copied, but under the link's name.
    if (const Result error = feReplaceFolder(QFileInfo(folder).canonicalFilePath(), plugins + '/' + name)) {
        ioErrorNameRef(Text::ToAddTaggingEngine, error, name);
        return false;
    }
    {
        // The lock ends before the notification is posted, so that a receiver can call active() at
        // once.
        const QMutexLocker lock(&m_mutex);
        m_bundles.clear();
        m_isLoaded = false;
    }
    Notifications::center().post(Notify::TaggingEnginesChanged);
    return true;
}

bool QSRSceneDetectorEngine::canRun()
{
    const Bundle bundle = active();
    return bundle && bundle->with([](auto &engine) { return engine.canRun(); });
}

QString QSRSceneDetectorEngine::displayNameOfActiveEngine()
{
    const Bundle bundle = active();
    return bundle ? bundle->with([](auto &engine) { return engine.engineNameForDisplay(); }) : QString();
}

QStringList QSRSceneDetectorEngine::listOfSupportedTags()
{
    const Bundle bundle = active();
    QStringList tags =
        bundle ? bundle->with([](auto &engine) { return engine.listOfSupportedTags(); }) : QStringList();
    // A null QString equals an empty one, so this removes both kinds.
    tags.removeAll(QString());
    return tags;
}

QSizeF QSRSceneDetectorEngine::sizeNeededForPixBuffers()
{
    const Bundle bundle = active();
    return bundle ? bundle->with([](auto &engine) { return engine.sizeNeededForPixBuffers(); }) : QSizeF();
}

// Returns the tags in a form that catalogs can store: each on one line, with a probability from 0 to 1.
static PictureTags soundOnes(const PictureTags &tags)
{
    PictureTags sound;
    for (const auto &[tag, confidence] : tags.asKeyValueRange()) {
        const QString name = tag.simplified();
        // NaN is dropped, because it would break the order that surestFirst() sorts by. A
        // confidence of 1.2 becomes 1, and -0.1 becomes 0.
        if (!name.isEmpty() && !std::isnan(confidence))
            sound.insert(name, qBound(0.f, confidence, 1.f));
    }
    return sound;
}

std::optional<PictureTags> QSRSceneDetectorEngine::tagsForImage(const QImage &picture)
{
    const Bundle bundle = active();
    if (!bundle)
        return {};
    return bundle->with([&](TavrolindAIProtocol &engine) -> std::optional<PictureTags> {
        QString error;
        if (!engine.canRun())
            return {};
        const PictureTags tags = engine.tagsForCGImage(picture, &error);
        // Throwing makes with() log the error and return an empty optional. No tags and no error
        // is a valid result: an optional that holds an empty map. An error that comes with tags is
        // ignored.
        if (tags.isEmpty() && !error.isEmpty())
            throw std::runtime_error(error.toStdString());
        return soundOnes(tags);
    });
}

QList<std::pair<QString, float>> QSRSceneDetectorEngine::surestFirst(const PictureTags &tags)
{
    QList<std::pair<QString, float>> sorted;
    for (const auto &[tag, confidence] : tags.asKeyValueRange())
        sorted << std::pair(tag, confidence);
    std::sort(sorted.begin(), sorted.end(), [](const auto &a, const auto &b) {
        // The negated confidence puts the highest first, and equal ones are sorted by name: sky
        // 0.9, dog 0.4 and sea 0.9 become sea, sky, dog.
        return std::pair(-a.second, a.first) < std::pair(-b.second, b.first);
    });
    return sorted;
}

QStringList QSRSceneDetectorEngine::topTagNamesForImage(const QImage &picture, int number)
{
    QStringList names;
    for (const auto &[tag, confidence] :
        surestFirst(tagsForImage(picture).value_or(PictureTags())).mid(0, number))
        names << tag;
    return names;
}

bool QSRSceneDetectorEngine::autoTags(const PictureTags &tags, const QString &text, double probability)
{
    constexpr int most = 6;
    // A tag in seventh place doesn't count, even at 0.7 when 0.5 is asked for. The text may be any
    // part of a tag, so "cat" also matches "Cattle", and an empty text matches each tag that is
    // probable enough.
    const auto best = surestFirst(tags).mid(0, most);
    return std::any_of(best.begin(), best.end(), [&](const auto &tag) {
        return tag.second >= probability && tag.first.contains(text, Qt::CaseInsensitive);
    });
}
