#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/preferences.h"

// The defaults of preferences that nothing reads: there is no such thing here as what they switch. Whoever
// declares one as a Pref takes its default out of here.

static const char *const switchedOn[] = {"largeCatalogs7"};

static const char *const switchedOff[] = {
    "usePathFinder", "useFinderIcons", "finderInfoInspectorFollower", "NSShowFeedbackMenu"};

static QVariantHash registeredDefaults()
{
    QVariantHash defaults;
    for (const char *key : switchedOn)
        defaults.insert(key, true);
    for (const char *key : switchedOff)
        defaults.insert(key, false);
    return defaults;
}

void VXPrefsManager::setupDefaults()
{
    UserDefaults::standard().registerDefaults(registeredDefaults());
    announceChanges();
    usePreferredTemporaryFolder();
}

void VXPrefsManager::announceChanges()
{
    Notifications::center().remove(&m_observer); // should it be set up again
    const auto labelsChanged = [] { Notifications::center().post(Notify::LabelsChanged); };
    Prefs::useColorLabels.observe(&m_observer, labelsChanged);
    for (int label = 1; label <= Prefs::labelCount; ++label) {
        Prefs::labelName(label).observe(&m_observer, labelsChanged);
        Prefs::labelColor(label).observe(&m_observer, labelsChanged);
    }
    Prefs::loggerActive.follow(&m_observer, tavLogSetActive);
}

void usePreferredTemporaryFolder()
{
    if (Prefs::temporaryFolder.isStored())
        setTemporaryFolder(Prefs::temporaryFolder.get());
}
