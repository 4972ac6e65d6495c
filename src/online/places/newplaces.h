#pragma once

#include "core/base/latestjob.h"

#include <QSet>

// While this object exists, places from each new or updated catalog are added to the list of places, if
// people have turned that on.
class NewPlaces : public QObject {
public:
    NewPlaces();

private:
    void addFrom(quint32 catalog);

    QSet<quint32> m_catalogs; // still to be searched for places
    LatestJob m_job;
};
