#pragma once

#include "catalog/storage/cataloglist.h"
#include "core/values/conversions.h"

class QImage;

// Tools for everything that makes catalogs: creating an empty catalog, adding texts and icons, and reading
// numbers from other programs' texts. Texts that can't be read return 0.

// Creates a catalog without items, dated now. The current format stores texts as UTF-8, the older one as
// MacRoman.
int importerToolsPrepareMemBlock(NewCatalog &catalog, bool currentFormat);

// Adds the text at the end of the store without checking for an existing value. Ignores empty texts.
int importerToolsAddCFString(const QString &text, quint32 item, quint32 field, flexDynArray &store);
int importerToolsAddPString(
    const quint8 *lengthPrefixed, quint32 item, quint32 field, flexDynArray &store); // in MacRoman
void importerToolsAddCFString(const QString &text, quint32 field, CatalogFields &fields);
void importerToolsAddNSImageAsIcon(CatalogFields &fields, const QImage &image);

quint32 importerToolsConvertDuration(const QString &text); // returns seconds for "62", "1:02" or "1:02:03"
// Reads "5/12" or "5 of 12". For "5", the count is 0. Other texts leave both values unchanged.
void importerToolsConvertTracks(const QString &text, quint32 *track, quint32 *count);
quint16 importerToolsConvertStringToYearOnly(const QString &text); // "2021", "12/31/2021", "2021-12-31"
double importerToolsReadDoubleFromRational(const QString &text); // "1/250"
double importerToolsConvertRationalToDouble(const QString &text); // "2", "2.8" or "0 (1/250)"
PackedRational importerToolsConvertRational(const QString &text); // the same
