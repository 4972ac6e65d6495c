#pragma once

#include "cataloging/request/updaterlog.h"
#include "cataloging/request/waitingupdates.h"
#include "cataloging/schedules/schedulelist.h"
#include "core/base/notification.h"
#include "core/preferences/pref.h"

#include <QObject>
#include <QSet>

namespace Prefs {
// Off: a scheduled update waits until no catalogue is being made or updated.
inline const Pref<bool> autoUpdaterRunParallel{"autoUpdaterRunParallel", true};
}

// Updates catalogues at the times of their schedules, after the start of the program, and when their volumes
// are mounted. Nobody is asked or told anything; what happened stands in a log of its own. Main thread.
class KVAutoUpdateCatalogEngine : public QObject, public UpdaterLog {
public:
    KVAutoUpdateCatalogEngine();
    ~KVAutoUpdateCatalogEngine() override;
    static KVAutoUpdateCatalogEngine *instance(); // null while there is none

    ScheduleList &list() { return m_list; }

    // Forced, it waits for no other run. Its volume is mounted first when that is a share.
    void updateCatalog(const ScheduleRef &schedule, bool forceUpdate);
    // Mounts the share in the background, with the password that people have given for it. What `done` gets
    // is -1 without an address, -2 without a password where only people may mount shares, else 0 or errno.
    // Unless it may ask people to unlock the keyring, EACCES stands for a locked one.
    void mountCatalogFromSchedule(
        const ScheduleRef &schedule, bool mayAsk, std::function<void(int error)> done);

    static QString updateLogPath();
    static void addLogEntry(const QString &text);
    void addUpdaterLogEntry(const QString &line) override { addLogEntry(line); }

private:
    struct Waiting;

    void startScanningDB();
    void doneScanningDB();
    void timerAction();
    void updateDelayed();
    bool isAwaited(const QString &volume) const;
    void ejectWhatNobodyAwaits();
    void updateWhere(bool KVUpdateSchedule::*reason, const std::function<bool(quint32 catalog)> &isMeant);
    void volumeWasMounted(const QString &path);
    void startUpdate(const ScheduleRef &schedule);
    bool isBusy() const;

    ScheduleList m_list;
    QList<ScheduleRef> m_delayed; // until there is no other run
    QSet<QString> m_toEject; // volumes of these, which a run would have ejected
    const std::unique_ptr<Installed<Waiting>> m_waiting;
    QDateTime m_lastCheck = QDateTime::currentDateTime(); // what was missed before the start stays missed
    int m_mounting = 0;
    bool m_launchSchedulesWereRun = false;
};

namespace Notify {
inline constexpr Notification<> UpdaterLogChanged{"auLogChang"};
}
