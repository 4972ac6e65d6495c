/*
 * Stores one date per device as ISO text in the preferences, with civil time marked as UTC so that
 * no time zone shifts it.
 */
#include "mediatools/ingest/lastdownloads.h"

#include "core/preferences/pref.h"

static Pref<QString> dateOf(const QString &identity)
{
    return Pref<QString>{"TICDT-" + identity};
}

QDateTime lastDownloadFrom(const QString &identity)
{
    QDateTime date = QDateTime::fromString(dateOf(identity).get(), Qt::ISODate);
    // Changes only the label: 14:30 stays 14:30.
    date.setTimeSpec(Qt::UTC);
    return date;
}

void rememberDownloadFrom(const QString &identity, const QDateTime &when)
{
    dateOf(identity).set(when.toString(Qt::ISODate));
}

QDateTime civilTimeNow()
{
    const QDateTime now = QDateTime::currentDateTime();
    // Takes the local clock's date and time unconverted, so the result can be compared with
    // lastDownloadFrom().
    return {now.date(), now.time(), Qt::UTC};
}
