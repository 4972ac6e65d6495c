#pragma once

#include "core/values/dates.h"

#include <QByteArray>
#include <QString>
#include <functional>

// Whether the file of an item, and the sidecars that belong to it, have the sizes and dates that its catalog
// knows. If not, another program has changed them, and the catalog may lack what they hold by now. Any
// thread.
using SameMoment = std::function<bool(TMTime known, TMTime now)>;
bool isFileAsKnown(quint32 catalog, quint32 item, const QString &path,
    const SameMoment &isSameMoment = std::equal_to<TMTime>());

// A catalog need not list sidecars, since many are written only after it was made. So the item keeps their
// sizes and dates when it takes over those of its file (dbUpdateDatesAndSizesForItem()). An update that reads
// the file again drops them.
constexpr quint16 knownSidecars = 0x7002; // among the details of the item; far from the tags that others use
QByteArray sizesAndDatesOfSidecars(const QString &path); // null without any
