#pragma once

#include "metadata/client/helperprotocol.h"

class PdfDocument;
struct xmpExtrasRecord;

// Statuses are 0, or -1 for a document that cannot be opened.
int trThumbGetPDFFileInfos(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
// With the text, too.
int pmrThumbMakePDFThumbnailAndContent(
    const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

void takeNumbers(const xmpExtrasRecord &pages, tmMediaInfo &info);
// Number, size and picture of the pages.
void readPages(const PdfDocument &document, quint32 thumbSize, cgSimpleResult *result);
