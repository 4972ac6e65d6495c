#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/results.h"
#include "core/values/dates.h"

// What a catalogue knows of an item's metadata, changed after the file has taken the same change: so each of
// these also takes the file's new size and dates, when it is at hand. Result::NotFound for an unknown
// catalogue or item.

// An altitude or direction of 0 leaves that as it is. Edits of the position announce
// Notify::CatalogDataChanged.
Result dbChangeCatItemGPSCoordinates(
    quint32 catalog, quint32 item, double latitude, double longitude, double direction, double altitude);
Result dbChangeCatItemGPSViewDirection(quint32 catalog, quint32 item, double direction, double altitude);
Result dbCatItemRemoveGPS(quint32 catalog, quint32 item);

Result dbSetCatItemEXIFString(
    quint32 catalog, quint32 item, ExifText::Code slot, const QString &text); // a stored one
Result dbSetCatItemEXIFCaptureDate(quint32 catalog, quint32 item, const QDateTime &date);

Result dbSetCatItemRating(quint32 catalog, quint32 item, int rating);
Result dbSetCatItemIPTCDate(quint32 catalog, quint32 item, TMTime date);
Result dbSetCatItemIPTCString(
    quint32 catalog, quint32 item, IptcText::Code index, const QString &text); // a stored one
Result dbSetCatItemHKeywords(
    quint32 catalog, quint32 item, const QString &keywords, const QString &hierarchical);
// Null texts leave theirs as they are.
Result gbSetCatItemXMPLocation(quint32 catalog, quint32 item, const QString &location, const QString &city,
    const QString &state, const QString &country);

// The values of an item as a preset, which other items can take: <XMPPreset> with one element a value. Values
// stand as they are, without XML's escapes. Null without an IPTC record.
QString dbCopyCatItemXMPValuesAsXML(quint32 catalog, quint32 item);
Result dbChangeCatItemXMPValues(quint32 catalog, quint32 item, const QString &preset); // what it lacks stays
