#pragma once

#include "cataloging/schedules/updateschedule.h"
#include "core/base/notification.h"
#include "core/base/results.h"

#include <QList>
#include <functional>
#include <memory>

using ScheduleRef = std::shared_ptr<KVUpdateSchedule>;

// The update schedules that people have made on this computer. Every change is stored at once. Schedules of
// catalogues that the open database does not have are kept for when theirs is opened again, and nobody sees
// them. Main thread.
class ScheduleList {
public:
    ScheduleList(); // knows what is stored, so that no change before the database is loaded can wipe it out

    // Takes those of the database folder in place of its own, where people have put such a file there.
    void loadSchedules();
    void forgetDatabase() { m_isLoaded = false; }
    bool isLoaded() const { return m_isLoaded; }

    QList<ScheduleRef> schedules() const;
    bool contains(const ScheduleRef &schedule) const { return schedules().contains(schedule); }
    // After one was changed. Posts Notify::SchedulesChanged, as all others here do.
    void setSchedulesAreChanged() const;
    void sort(const std::function<bool(const KVUpdateSchedule &, const KVUpdateSchedule &)> &isBefore);

    // As the default schedule has it, or daily at that time.
    Result addCatalog(quint32 catalog, QTime atTime);
    void setScheduleAsDefault(const KVUpdateSchedule &schedule) const;
    void removeSchedules(const QList<ScheduleRef> &schedules);
    void removeAllSchedulesOfDeletedCatalog(quint32 catalog);

    // The file that people export and import. Its closing </xml> has no beginning; readers expect it so.
    QString schedulesAsXML() const;
    // Result::NothingFound for a text without schedules, Result::Missing when it has none for a catalogue of
    // this database. Both change nothing.
    Result addSchedulesWithXML(const QString &xml) { return setupXMLSchedules(xml, true); }
    Result replaceAllSchedulesWithXML(const QString &xml) { return setupXMLSchedules(xml, false); }

private:
    void readStored();
    Result setupXMLSchedules(const QString &xml, bool addThem);

    QList<ScheduleRef> m_all;
    bool m_isLoaded = false;
};

quint32 catalogOf(const KVUpdateSchedule &schedule); // its ID; noID when the database does not have it

namespace Notify {
inline constexpr Notification<> SchedulesChanged{"schedChang"};
}
