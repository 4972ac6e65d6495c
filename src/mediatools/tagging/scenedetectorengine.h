#pragma once

#include "core/base/notification.h"
#include "vision/taggingplugin.h"

#include <QMutex>
#include <map>
#include <optional>

class EngineBundle;

namespace Notify {
inline constexpr Notification<> TaggingEnginesChanged{"AKnewengine"}; // the list or the active engine changed
}

// Manages the plug-ins that tag pictures: ours and those that people have added. Loads them on first use.
// Call makeActive() and addEngineFrom() on the main thread; everything else can be used on many threads at
// once.
class QSRSceneDetectorEngine {
public:
    struct Engine {
        QString id; // its folder's name
        QString name;
        int version = 0;
        int numberOfTags = 0;
        bool isActive = false;
    };

    static QSRSceneDetectorEngine &sharedController();
    QSRSceneDetectorEngine(const QSRSceneDetectorEngine &) = delete;

    QList<Engine> engines();
    void makeActive(const QString &id);
    // Asks for permission first, because the engine will run as part of this program. Returns true if it was
    // added.
    bool addEngineFrom(const QString &folder);
    static bool isEngine(const QString &folder);

    // These functions refer to the active engine.
    bool canRun(); // false if there is none
    QString displayNameOfActiveEngine(); // null if there is none
    QStringList listOfSupportedTags();
    QSizeF sizeNeededForPixBuffers();
    std::optional<PictureTags> tagsForImage(const QImage &picture); // empty if no engine can run
    QStringList topTagNamesForImage(const QImage &picture, int number); // most likely first

    // True if one of the six most likely tags contains the text and has at least this probability.
    static bool autoTags(const PictureTags &tags, const QString &text, double probability);
    static QList<std::pair<QString, float>> surestFirst(const PictureTags &tags);

private:
    using Bundle = std::shared_ptr<EngineBundle>; // shared with threads that are using the engine

    QSRSceneDetectorEngine() = default;
    void loadWithin(const QString &folder);
    void loadAll();
    Bundle active();

    QMutex m_mutex;
    bool m_isLoaded = false;
    std::map<QString, Bundle> m_bundles;
};
