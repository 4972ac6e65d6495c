#pragma once

#include <QDateTime>
#include <QString>
#include <QVariantMap>
#include <array>

// When one catalogue is updated by itself.
struct KVUpdateSchedule {
    QString theCatalog; // its UUID: the ID is another one whenever the database is opened
    bool updateAtATime = true;
    QTime timeForUpdate{0, 0}; // of the clock on the wall, to the minute
    quint64 updateRepeatHours = 0; // from then on until midnight; 0: once a day
    // On these days, for whichever reason.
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
    QString autoMountUserName; // at the server of its volume; the keyring has the password

    // Its two stored forms. A schedule without a catalogue has no XML.
    QVariantMap forPreferences() const;
    static KVUpdateSchedule fromPreferences(const QVariantMap &stored);
    QString oneScheduleAsXML() const;
    static KVUpdateSchedule setupOneScheduleFromXML(const QString &xml);

    bool canUpdateToday(QDate today) const;
    // Whether one of its times has come since the last check, perhaps days ago while the computer slept.
    bool isDue(const QDateTime &lastCheck, const QDateTime &now) const;

    bool operator==(const KVUpdateSchedule &) const = default;

private:
    bool hasTimeWithin(int firstMinute, int end) const; // of one day
};

// Sunday first.
inline constexpr std::array<bool KVUpdateSchedule::*, 7> daysOfSchedule = {&KVUpdateSchedule::updateSunday,
    &KVUpdateSchedule::updateMonday, &KVUpdateSchedule::updateTuesday, &KVUpdateSchedule::updateWednesday,
    &KVUpdateSchedule::updateThursday, &KVUpdateSchedule::updateFriday, &KVUpdateSchedule::updateSaturday};

// The later of two checks, so that an hour which the clock shows twice counts once.
QDateTime laterCheck(const QDateTime &lastCheck, const QDateTime &now);
