#pragma once

#include "core/base/notification.h"
#include "vision/taggingplugin.h"

#include <QMutex>
#include <map>
#include <optional>

class EngineBundle;

namespace Notify {
inline constexpr Notification<> TaggingEnginesChanged{"AKnewengine"}; // their list, or which one is active
}

// The host of the plug-ins that tag pictures: ours, and those that people have added. They are loaded when
// one is first needed. Everything but adding and choosing one works on any thread, and on many at once.
class QSRSceneDetectorEngine {
public:
    struct Engine {
        QString id; // the name of its folder
        QString name;
        int version = 0;
        int numberOfTags = 0;
        bool isActive = false;
    };

    static QSRSceneDetectorEngine &sharedController();
    QSRSceneDetectorEngine(const QSRSceneDetectorEngine &) = delete;

    QList<Engine> engines();
    void makeActive(const QString &id);
    // Asks first, for the engine will run as a part of this program. Whether it was added.
    bool addEngineFrom(const QString &folder);
    static bool isEngine(const QString &folder);

    // Of the active engine.
    bool canRun(); // false without one
    QString displayNameOfActiveEngine(); // null without one
    QStringList listOfSupportedTags();
    QSizeF sizeNeededForPixBuffers();
    std::optional<PictureTags> tagsForImage(const QImage &picture); // none: no engine can run
    QStringList topTagNamesForImage(const QImage &picture, int number); // the surest first

    // Whether one of the six surest tags that are at least so probable contains the text.
    static bool autoTags(const PictureTags &tags, const QString &text, double probability);
    static QList<std::pair<QString, float>> surestFirst(const PictureTags &tags);

private:
    using Bundle = std::shared_ptr<EngineBundle>; // also of whoever is just using it

    QSRSceneDetectorEngine() = default;
    void loadWithin(const QString &folder);
    void loadAll();
    Bundle active();

    QMutex m_mutex;
    bool m_isLoaded = false;
    std::map<QString, Bundle> m_bundles;
};
