#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/values/conversions.h"

class QImage;

// What everything that makes catalogues has in common: an empty catalogue, texts and icons for it, and the
// numbers behind the texts of foreign formats. Texts that cannot be read give 0.

// A catalogue without items, made now. The current format keeps texts as UTF-8, the older one as Mac Roman.
int importerToolsPrepareMemBlock(NewCatalog &catalog, bool currentFormat);

// At the end of the store, without looking for an older value. An empty text adds nothing.
int importerToolsAddCFString(const QString &text, quint32 item, quint32 field, flexDynArray &store);
int importerToolsAddPString(
    const quint8 *lengthPrefixed, quint32 item, quint32 field, flexDynArray &store); // Mac Roman
void importerToolsAddCFString(const QString &text, quint32 field, CatalogFields &fields);
void importerToolsAddNSImageAsIcon(CatalogFields &fields, const QImage &image);

quint32 importerToolsConvertDuration(const QString &text); // seconds of "62", "1:02" or "1:02:03"
// "5/12" and "5 of 12"; "5" has the count 0. Other texts leave both as they are.
void importerToolsConvertTracks(const QString &text, quint32 *track, quint32 *count);
quint16 importerToolsConvertStringToYearOnly(const QString &text); // "2021", "12/31/2021", "2021-12-31"
double importerToolsReadDoubleFromRational(const QString &text); // "1/250"
double importerToolsConvertRationalToDouble(const QString &text); // "2", "2.8" or "0 (1/250)"
PackedRational importerToolsConvertRational(const QString &text); // the same
