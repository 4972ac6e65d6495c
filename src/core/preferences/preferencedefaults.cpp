#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/preferences.h"

// Defaults of preferences that no code reads, because this program lacks what they control. If you declare
// one as a Pref, remove its default here.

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
    Notifications::center().remove(&m_observer); // in case this is called again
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
