#pragma once

#include "core/values/dates.h"

// What a catalogue knows of an item's metadata, changed after the file has taken the same change: so each of
// these also takes the file's new size and dates, when it is at hand. Result::NotFound for an unknown
// catalogue or item.

// An altitude or direction of 0 leaves that as it is. These three announce Notify::CatalogDataChanged.
int dbChangeCatItemGPSCoordinates(
    quint32 catalog, quint32 item, double latitude, double longitude, double direction, double altitude);
int dbChangeCatItemGPSViewDirection(quint32 catalog, quint32 item, double direction, double altitude);
int dbCatItemRemoveGPS(quint32 catalog, quint32 item);

int dbSetCatItemEXIFString(quint32 catalog, quint32 item, int slot, const QString &text); // a stored ExifText
int dbSetCatItemEXIFCaptureDate(quint32 catalog, quint32 item, const QDateTime &date);

int dbSetCatItemRating(quint32 catalog, quint32 item, int rating);
int dbSetCatItemIPTCDate(quint32 catalog, quint32 item, TMTime date);
int dbSetCatItemIPTCString(
    quint32 catalog, quint32 item, int index, const QString &text); // a stored IptcText
int dbSetCatItemHKeywords(
    quint32 catalog, quint32 item, const QString &keywords, const QString &hierarchical);
// Null texts leave theirs as they are.
int gbSetCatItemXMPLocation(quint32 catalog, quint32 item, const QString &location, const QString &city,
    const QString &state, const QString &country);

// The values of an item as a preset, which other items can take: <XMPPreset> with one element a value. Values
// stand as they are, without XML's escapes. Null without an IPTC record.
QString dbCopyCatItemXMPValuesAsXML(quint32 catalog, quint32 item);
int dbChangeCatItemXMPValues(quint32 catalog, quint32 item, const QString &preset); // what it lacks stays
