#pragma once

#include "cataloging/request/updaterlog.h"
#include "cataloging/request/waitingupdates.h"
#include "cataloging/schedules/schedulelist.h"
#include "core/base/notification.h"
#include "core/preferences/pref.h"

#include <QObject>
#include <QSet>

namespace Prefs {
// Off: scheduled updates wait until no other catalog is being made or updated.
inline const Pref<bool> autoUpdaterRunParallel{"autoUpdaterRunParallel", true};
}

// Updates catalogs at their scheduled times, when the program starts, and when their volumes are mounted.
// Shows no questions or alerts; the results are in a separate log. Main thread.
class KVAutoUpdateCatalogEngine : public QObject, public UpdaterLog {
public:
    KVAutoUpdateCatalogEngine();
    ~KVAutoUpdateCatalogEngine() override;
    static KVAutoUpdateCatalogEngine *instance(); // null if there is none

    ScheduleList &list() { return m_list; }

    // `forceUpdate` starts it even while other catalogs are being updated. If the volume is a network share,
    // it is mounted first.
    void updateCatalog(const ScheduleRef &schedule, bool forceUpdate);
    // Mounts the network share in the background, with the password that people have entered for it. `done`
    // gets 0 or errno, -1 if there is no address, or -2 if there is no password and only people can mount
    // shares. With `mayAsk`, people can be asked to unlock the keyring. Otherwise, a locked keyring results
    // in EACCES.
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
    QList<ScheduleRef> m_delayed; // waiting until nothing else is being cataloged
    QSet<QString> m_toEject; // the volumes of waiting updates that others wanted to eject
    const std::unique_ptr<Installed<Waiting>> m_waiting;
    QDateTime m_lastCheck = QDateTime::currentDateTime(); // skips updates from before the program started
    int m_mounting = 0;
    bool m_launchSchedulesWereRun = false;
};

namespace Notify {
inline constexpr Notification<> UpdaterLogChanged{"auLogChang"};
}
