/*
 * Keeps the schedules of every database in one list, of which callers see only those whose catalog
 * is in the open database. Edits, imports and removals end in setSchedulesAreChanged(), which
 * writes the whole list to the preferences and then tells observers. Callers get shared pointers
 * to the list's own objects, so they edit a schedule in place and then have to report the change.
 * Schedules of deleted catalogs move to a second list in memory, from which an undo can fetch
 * them.
 */
#include "cataloging/schedules/schedulelist.h"

#include "catalog/database/database.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"
#include "core/preferences/pref.h"

static const Pref<QVariantList> storedSchedules{"AutoUpdaterSchedules"};
static const Pref<QString> defaultSchedule{"defaultAutoUpdaterSchedule"};

quint32 catalogOf(const KVUpdateSchedule &schedule)
{
    return schedule.theCatalog.isEmpty() ? noID : dbGetCatIDFromUUID(schedule.theCatalog);
}

static bool isKnown(const ScheduleRef &schedule)
{
    return catalogOf(*schedule) != noID;
}

// Empty if no database is open or the file can't be loaded with the limit of 1 << 20 = 1,048,576
// bytes. loadSchedules() then stays with the stored schedules.
static QString sharedSchedules()
{
    constexpr quint64 largestFile = 1 << 20;
    VXCoreDatabase *database = VXCoreDatabase::instance();
    QByteArray text;
    if (!database
        || feLoadFile(
            database->sharedDatabaseInfoFolder(false) + "/Tavrolind Schedules.TavrolindAutoUpdaterSchedules",
            &text, largestFile))
        return {};
    return QString::fromUtf8(text);
}

ScheduleList::ScheduleList()
{
    readStored();
}

void ScheduleList::readStored()
{
    m_all.clear();
    for (const QVariant &stored : storedSchedules.get())
        m_all << std::make_shared<KVUpdateSchedule>(KVUpdateSchedule::fromPreferences(stored.toMap()));
}

void ScheduleList::loadSchedules()
{
    m_isLoaded = true;
    // This makes new objects. A ScheduleRef from before is no longer in the list, even if its
    // values are the same.
    readStored();
    // A successful replacement has already posted the notification, so it is posted here only in
    // the other cases.
    if (replaceAllSchedulesWithXML(sharedSchedules()) != Result::Ok)
        Notifications::center().post(Notify::SchedulesChanged);
}

QList<ScheduleRef> ScheduleList::schedules() const
{
    QList<ScheduleRef> known;
    if (m_isLoaded)
        std::ranges::copy_if(m_all, std::back_inserter(known), isKnown);
    return known;
}

void ScheduleList::setSchedulesAreChanged() const
{
    QVariantList stored;
    // Saves the hidden schedules too. With schedules() instead, those for other databases would be
    // lost at the first change.
    for (const ScheduleRef &schedule : m_all)
        stored << schedule->forPreferences();
    storedSchedules.set(stored);
    Notifications::center().post(Notify::SchedulesChanged);
}

void ScheduleList::sort(
    const std::function<bool(const KVUpdateSchedule &, const KVUpdateSchedule &)> &isBefore)
{
    // `isBefore` also gets hidden schedules, so it must cope with catalogs that the open database
    // doesn't have.
    std::ranges::stable_sort(
        m_all, [&](const ScheduleRef &a, const ScheduleRef &b) { return isBefore(*a, *b); });
    setSchedulesAreChanged();
}

Result ScheduleList::addCatalog(quint32 catalog, QTime atTime)
{
    const QString uuid = dbGetCatalogUUID(catalog);
    if (uuid.isEmpty())
        return Result::CatalogLocked; // so it can't get an ID
    KVUpdateSchedule schedule;
    // With a default, `atTime` is ignored. The default also contains the catalog it was made from,
    // so the UUID has to be set afterwards.
    if (const QString xml = defaultSchedule.get(); !xml.isEmpty())
        schedule = KVUpdateSchedule::setupOneScheduleFromXML(xml);
    else
        schedule.timeForUpdate = atTime;
    schedule.theCatalog = uuid;
    m_all << std::make_shared<KVUpdateSchedule>(schedule);
    setSchedulesAreChanged();
    return Result::Ok;
}

void ScheduleList::setScheduleAsDefault(const KVUpdateSchedule &schedule) const
{
    defaultSchedule.set(schedule.oneScheduleAsXML());
}

void ScheduleList::removeSchedules(const QList<ScheduleRef> &schedules)
{
    // Compares pointers, not values. Of two equal schedules, only the one that was passed is
    // removed.
    if (m_all.removeIf([&](const ScheduleRef &schedule) { return schedules.contains(schedule); }) > 0)
        setSchedulesAreChanged();
}

void ScheduleList::removeAllSchedulesOfDeletedCatalog(quint32 catalog)
{
    QList<ScheduleRef> gone = schedules();
    gone.removeIf([catalog](const ScheduleRef &schedule) {
        // Copies of a catalog share its UUID. While there is more than one, the schedule stays for
        // the others.
        const bool hasCopy = CatalogList::singleton().allByUuid(schedule->theCatalog).size() > 1;
        return hasCopy || catalogOf(*schedule) != catalog;
    });
    m_ofDeletedCatalogs << gone;
    removeSchedules(gone);
}

void ScheduleList::takeBackSchedulesOfCatalog(quint32 catalog)
{
    const auto isOfCatalog = [catalog](
                                 const ScheduleRef &schedule) { return catalogOf(*schedule) == catalog; };
    // The database must have the catalog again, or its UUID leads to no ID. The schedules come
    // back at the end of the list, not in their former places.
    std::ranges::copy_if(m_ofDeletedCatalogs, std::back_inserter(m_all), isOfCatalog);
    if (m_ofDeletedCatalogs.removeIf(isOfCatalog) > 0)
        setSchedulesAreChanged();
}

QString ScheduleList::schedulesAsXML() const
{
    QString xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<AutoUpdaterSchedules>\n";
    for (const ScheduleRef &schedule : schedules())
        xml += schedule->oneScheduleAsXML() + '\n';
    return xml + "</AutoUpdaterSchedules>\n</xml>\n";
}

Result ScheduleList::setupXMLSchedules(const QString &xml, bool addThem)
{
    const QString content = XMLTagContent(xml, "AutoUpdaterSchedules");
    if (content.isEmpty())
        return Result::NothingFound;
    QList<ScheduleRef> read;
    quint32 position = 0;
    // Each call moves `position` past the element it found. Only a null string ends the loop, so
    // an empty element doesn't hide those after it.
    for (QString one = XMLTagContent(content, "OneSchedule", &position); !one.isNull();
         one = XMLTagContent(content, "OneSchedule", &position))
        read << std::make_shared<KVUpdateSchedule>(KVUpdateSchedule::setupOneScheduleFromXML(one));
    read.removeIf(std::not_fn(isKnown));
    if (read.isEmpty())
        return Result::Missing;
    // Schedules for other databases stay, even when all are replaced.
    if (!addThem)
        m_all.removeIf(isKnown);
    m_all << read;
    setSchedulesAreChanged();
    return Result::Ok;
}
