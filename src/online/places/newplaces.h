#pragma once

#include "core/base/latestjob.h"

#include <QSet>

// While it lives, the places of each catalogue that was made or updated join the list, if people want that.
class NewPlaces : public QObject {
public:
    NewPlaces();

private:
    void addFrom(quint32 catalog);

    QSet<quint32> m_catalogs; // that are still to be looked through
    LatestJob m_job;
};
