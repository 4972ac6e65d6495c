#pragma once

#include "cataloging/schedules/updateschedule.h"
#include "core/base/notification.h"
#include "core/base/results.h"

#include <QList>
#include <functional>
#include <memory>

using ScheduleRef = std::shared_ptr<KVUpdateSchedule>;

// The update schedules that people have made on this computer. Every change is saved immediately. Schedules
// for catalogs of other databases are kept but hidden until that database is opened. Main thread.
class ScheduleList {
public:
    ScheduleList(); // reads the stored schedules, so that early changes can't overwrite them

    // Reads the schedules for the open database. If people have put a schedule file into the database folder,
    // it replaces the stored ones.
    void loadSchedules();
    void forgetDatabase() { m_isLoaded = false; }
    bool isLoaded() const { return m_isLoaded; }

    QList<ScheduleRef> schedules() const;
    bool contains(const ScheduleRef &schedule) const { return schedules().contains(schedule); }
    // Call this after changing a schedule. Like all changes here, it posts Notify::SchedulesChanged.
    void setSchedulesAreChanged() const;
    void sort(const std::function<bool(const KVUpdateSchedule &, const KVUpdateSchedule &)> &isBefore);

    // Adds a schedule like the default one or, without a default, a daily one at this time.
    Result addCatalog(quint32 catalog, QTime atTime);
    void setScheduleAsDefault(const KVUpdateSchedule &schedule) const;
    void removeSchedules(const QList<ScheduleRef> &schedules);
    void removeAllSchedulesOfDeletedCatalog(quint32 catalog);
    void takeBackSchedulesOfCatalog(quint32 catalog); // when people undo its removal

    // The file that people export and import. It ends with </xml> without a matching start tag, because
    // readers expect that.
    QString schedulesAsXML() const;
    // Result::NothingFound: the text has no schedules. Result::Missing: it has none for a catalog in this
    // database. In both cases, nothing changes.
    Result addSchedulesWithXML(const QString &xml) { return setupXMLSchedules(xml, true); }
    Result replaceAllSchedulesWithXML(const QString &xml) { return setupXMLSchedules(xml, false); }

private:
    void readStored();
    Result setupXMLSchedules(const QString &xml, bool addThem);

    QList<ScheduleRef> m_all;
    QList<ScheduleRef> m_ofDeletedCatalogs;
    bool m_isLoaded = false;
};

quint32 catalogOf(const KVUpdateSchedule &schedule); // its ID; noID if the database doesn't have it

namespace Notify {
inline constexpr Notification<> SchedulesChanged{"schedChang"};
}
