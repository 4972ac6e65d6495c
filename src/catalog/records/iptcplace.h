#pragma once

#include <QByteArrayView>

// To compare the places of millions of items without decoding any: alike for records with the same bytes of
// location, city, state and country, 0 without any of them. The chance that two of a million places share it
// is one in ten million.
quint64 iptcPlaceHash(QByteArrayView packed);
