#pragma once

#include <QString>

class zipFile;

// Returns the text of a zipped office document (DOCX, ODT, XLSX, PPTX), up to `limit` characters; null if it
// isn't one. Paragraphs and cells end with "\n".
QString officeText(zipFile &document, qsizetype limit);
