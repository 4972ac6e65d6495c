#pragma once

#include <QByteArrayView>

// A hash for comparing the places of millions of items without decoding them. It is equal for records with
// the same location, city, state and country, and 0 if all four are missing. Among a million places, the
// chance that any two share a hash is one in ten million.
quint64 iptcPlaceHash(QByteArrayView packed);
