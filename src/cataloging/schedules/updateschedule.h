#pragma once

#include <QDateTime>
#include <QString>
#include <QVariantMap>
#include <array>

// When a catalog is updated automatically.
struct KVUpdateSchedule {
    QString theCatalog; // its UUID, because its ID changes each time the database is opened
    bool updateAtATime = true;
    QTime timeForUpdate{0, 0}; // local time, without seconds
    quint64 updateRepeatHours = 0; // repeats from then until midnight; 0: only once a day
    // The days on which it can be updated, for any of the reasons.
    bool updateSunday = true;
    bool updateMonday = true;
    bool updateTuesday = true;
    bool updateWednesday = true;
    bool updateThursday = true;
    bool updateFriday = true;
    bool updateSaturday = true;
    bool updateWhenTavrolindIsLaunched = false;
    bool updateWhenVolumeIsMounted = false;
    bool ejectAfterwards = false;
    QString autoMountUserName; // for the volume's server; the password is in the keyring

    // The formats for the preferences and for XML. Schedules without a catalog have no XML.
    QVariantMap forPreferences() const;
    static KVUpdateSchedule fromPreferences(const QVariantMap &stored);
    QString oneScheduleAsXML() const;
    static KVUpdateSchedule setupOneScheduleFromXML(const QString &xml);

    bool canUpdateToday(QDate today) const;
    // Whether it should have been updated since the last check, which can be days ago if the computer was
    // asleep.
    bool isDue(const QDateTime &lastCheck, const QDateTime &now) const;

    bool operator==(const KVUpdateSchedule &) const = default;

private:
    bool hasTimeWithin(int firstMinute, int end) const; // on one day
};

// Begins with Sunday.
inline constexpr std::array<bool KVUpdateSchedule::*, 7> daysOfSchedule = {&KVUpdateSchedule::updateSunday,
    &KVUpdateSchedule::updateMonday, &KVUpdateSchedule::updateTuesday, &KVUpdateSchedule::updateWednesday,
    &KVUpdateSchedule::updateThursday, &KVUpdateSchedule::updateFriday, &KVUpdateSchedule::updateSaturday};

// The last check for the next call of isDue(). When daylight saving time ends, the repeated hour counts only
// once.
QDateTime laterCheck(const QDateTime &lastCheck, const QDateTime &now);
