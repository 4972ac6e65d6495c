#pragma once

#include "metadata/client/helperprotocol.h"

class PdfDocument;
struct xmpExtrasRecord;

// These return 0, or -1 if the document cannot be opened.
int trThumbGetPDFFileInfos(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
// Also reads the text.
int pmrThumbMakePDFThumbnailAndContent(
    const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

void takeNumbers(const xmpExtrasRecord &pages, tmMediaInfo &info);
// Reads the number of pages, and the size and a picture of the first one.
void readPages(const PdfDocument &document, quint32 thumbSize, cgSimpleResult *result);
