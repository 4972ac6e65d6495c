/*
 * Converts schedules to and from the preferences and XML, and decides when they are due. One table
 * lists the stored values, and std::visit picks the overload of storedForm(), take(), append() or
 * read() that fits the type of each member. Due times are compared as minutes of the day, from 0
 * to 1439. The caller passes the time of its last check to isDue() and then gets the one for the
 * next call from laterCheck().
 */
#include "cataloging/schedules/updateschedule.h"

#include "core/formats/xmlscanning.h"
#include "core/preferences/preferencevalues.h"
#include "core/text/strings.h"

#include <algorithm>
#include <variant>

namespace {

constexpr int minutesPerHour = 60;
constexpr int lastMinute = 24 * minutesPerHour - 1;

using Schedule = KVUpdateSchedule;

// All values of a schedule, in the order in which they appear in the XML.
struct StoredValue {
    const char *key; // in the preferences
    const char *tag; // in the XML
    std::variant<bool Schedule::*, QTime Schedule::*, quint64 Schedule::*, QString Schedule::*> member;
};
// A new value needs only a line here, plus a set of overloads if its type is new. Changed keys or
// tags would make values that are already stored or exported unreadable.
const StoredValue storedValues[] = {
    {"ctuuid", "catalogID", &Schedule::theCatalog},
    {"useTime", "atTime", &Schedule::updateAtATime},
    {"dte", "time", &Schedule::timeForUpdate},
    {"repeatHours", "repeatHours", &Schedule::updateRepeatHours},
    {"day1", "sunday", &Schedule::updateSunday},
    {"day2", "monday", &Schedule::updateMonday},
    {"day3", "tuesday", &Schedule::updateTuesday},
    {"day4", "wednesday", &Schedule::updateWednesday},
    {"day5", "thursday", &Schedule::updateThursday},
    {"day6", "friday", &Schedule::updateFriday},
    {"day7", "saturday", &Schedule::updateSaturday},
    {"atLaunch", "atLaunch", &Schedule::updateWhenTavrolindIsLaunched},
    {"atMount", "whenMounted", &Schedule::updateWhenVolumeIsMounted},
    {"ejectAfterwards", "eject", &Schedule::ejectAfterwards},
    {"username", "autoMountUser", &Schedule::autoMountUserName},
};

int minutesOf(QTime time)
{
    return time.hour() * minutesPerHour + time.minute();
}

// Limits numbers from outside to one day: 90 becomes 1:30, 1500 becomes 23:59, and -5 becomes
// 0:00.
QTime timeAt(qint64 minutes)
{
    const int minute = int(std::clamp<qint64>(minutes, 0, lastMinute));
    return {minute / minutesPerHour, minute % minutesPerHour};
}

// Invalid values are not stored.
QVariant storedForm(bool value)
{
    return value;
}
QVariant storedForm(QTime value)
{
    // Without a time zone. Otherwise, it would be a different time after a trip.
    return QDateTime(QDate(2001, 1, 1), value, Qt::UTC);
}
QVariant storedForm(quint64 value)
{
    return value;
}
QVariant storedForm(const QString &value)
{
    // An invalid QVariant makes forPreferences() leave out the key.
    return value.isEmpty() ? QVariant() : value;
}

void take(const QVariant &stored, bool &value)
{
    value = truthOf(stored);
}
void take(const QVariant &stored, QTime &value)
{
    // Ignores the date and drops the seconds. Without a valid time, hour and minute are both -1,
    // which makes -61 minutes and thus 0:00.
    value = timeAt(minutesOf(stored.toDateTime().time()));
}
void take(const QVariant &stored, quint64 &value)
{
    // Negative numbers become 0, which means no repetition. Converted directly, they would be
    // huge.
    value = quint64(std::max<qint64>(0, integerOf(stored).value_or(0)));
}
void take(const QVariant &stored, QString &value)
{
    value = stored.toString();
}

void append(QString &xml, const QString &tag, bool value)
{
    appendXMLTagWithBOOL(xml, tag, value);
}
void append(QString &xml, const QString &tag, QTime value)
{
    appendXMLTag(xml, tag, QString::number(minutesOf(value)));
}
void append(QString &xml, const QString &tag, quint64 value)
{
    appendXMLTag(xml, tag, QString::number(value));
}
void append(QString &xml, const QString &tag, const QString &value)
{
    if (!value.isEmpty())
        appendXMLTag(xml, tag, value);
}

void read(const QString &xml, const QString &tag, bool &value)
{
    value = XMLTagContentBOOL(xml, tag);
}
void read(const QString &xml, const QString &tag, QTime &value)
{
    value = timeAt(leadingNumber(XMLTagContent(xml, tag)).value_or(0));
}
void read(const QString &xml, const QString &tag, quint64 &value)
{
    value = quint64(std::max<qint64>(0, leadingNumber(XMLTagContent(xml, tag)).value_or(0)));
}
void read(const QString &xml, const QString &tag, QString &value)
{
    value = XMLTagContent(xml, tag);
}
}

QVariantMap KVUpdateSchedule::forPreferences() const
{
    QVariantMap stored;
    for (const StoredValue &value : storedValues) {
        const QVariant form =
            std::visit([this](auto member) { return storedForm(this->*member); }, value.member);
        if (form.isValid())
            stored.insert(value.key, form);
    }
    return stored;
}

KVUpdateSchedule KVUpdateSchedule::fromPreferences(const QVariantMap &stored)
{
    KVUpdateSchedule schedule;
    // In the old form, absent values keep the defaults of the struct, so the catalog is updated at
    // its time on every day.
    const bool isOldForm = !stored.contains("useTime"); // it has only a catalog and a time
    for (const StoredValue &value : storedValues) {
        if (!isOldForm || stored.contains(value.key))
            std::visit([&](auto member) { take(stored.value(value.key), schedule.*member); }, value.member);
    }
    return schedule;
}

QString KVUpdateSchedule::oneScheduleAsXML() const
{
    if (theCatalog.isEmpty())
        return "";
    QString xml = "<OneSchedule>\n";
    for (const StoredValue &value : storedValues)
        std::visit([&](auto member) { append(xml, value.tag, this->*member); }, value.member);
    return xml + "</OneSchedule>\n";
}

KVUpdateSchedule KVUpdateSchedule::setupOneScheduleFromXML(const QString &xml)
{
    KVUpdateSchedule schedule;
    for (const StoredValue &value : storedValues)
        std::visit([&](auto member) { read(xml, value.tag, schedule.*member); }, value.member);
    return schedule;
}

bool KVUpdateSchedule::canUpdateToday(QDate today) const
{
    // Qt counts from Monday = 1 to Sunday = 7, but the array begins with Sunday. The remainder
    // turns 7 into 0 and leaves the other days as they are, so Wednesday is 3 in both.
    return this->*daysOfSchedule[size_t(today.dayOfWeek() % Qt::Sunday)];
}

// `end` is excluded. A schedule for 9:30 that repeats every 4 hours has the minutes 570, 810, 1050
// and 1290. The next one, 1530, is past midnight, and the following day begins at 570 again.
bool KVUpdateSchedule::hasTimeWithin(int firstMinute, int end) const
{
    // For 0, or for 24 hours and more, the step is a whole day, so only the first time counts. The
    // check also keeps the conversion to int in range.
    const int step = updateRepeatHours > 0 && updateRepeatHours < 24 ? int(updateRepeatHours) * minutesPerHour
                                                                     : lastMinute + 1;
    for (int minute = minutesOf(timeForUpdate); minute < end; minute += step) {
        if (minute >= firstMinute)
            return true;
    }
    return false;
}

bool KVUpdateSchedule::isDue(const QDateTime &lastCheck, const QDateTime &now) const
{
    constexpr int daysOfWeek = 7;
    const QDate today = now.date();
    const int next = minutesOf(now.time()) + 1;
    if (!updateAtATime)
        return false;
    // No span can be formed here, so only the current minute counts.
    if (lastCheck > now) // the clock was wrong, or people have traveled west
        return canUpdateToday(today) && hasTimeWithin(next - 1, next);
    // Goes back seven days at most, which is enough to meet every weekday. Each day is checked
    // against its own setting: a time missed on Monday counts on Tuesday only if Monday is
    // allowed.
    for (QDate day = qMax(lastCheck.date(), today.addDays(-daysOfWeek)); day <= today; day = day.addDays(1)) {
        // The minute of the last check was already covered then, and the current one is included
        // now. From 9:59 to 10:00, the range is 600 up to but not including 601, so a schedule for
        // 10:00 is due once.
        const int first = day == lastCheck.date() ? minutesOf(lastCheck.time()) + 1 : 0;
        if (canUpdateToday(day) && hasTimeWithin(first, day == today ? next : lastMinute + 1))
            return true;
    }
    return false;
}

// When daylight saving time ends, only the time of day goes back.
QDateTime laterCheck(const QDateTime &lastCheck, const QDateTime &now)
{
    // The moment is later but the time of day is earlier, for example 2:59 and then 2:00. Keeping
    // 2:59 leaves the range in isDue() empty until 3:00. If the clock was really set back,
    // `lastCheck` is after `now`, and checking goes on from the new time.
    const bool isHourRepeated =
        lastCheck < now && lastCheck.date() == now.date() && lastCheck.time() > now.time();
    return isHourRepeated ? lastCheck : now;
}
