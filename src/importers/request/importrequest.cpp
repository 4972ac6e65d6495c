/*
 * Reports progress only at multiples of 128 items, but checks for Stop on every call.
 */
#include "importers/request/importrequest.h"

bool goesOn(Progress &progress, quint64 itemsSoFar, const QString &name)
{
    constexpr quint64 itemsBetweenReports = 128;
    if (itemsSoFar % itemsBetweenReports == 0) {
        progress.setItemName(name);
        progress.setDone(itemsSoFar);
    }
    return !progress.isCancelled();
}
