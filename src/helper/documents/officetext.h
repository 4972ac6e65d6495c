#pragma once

#include <QString>

class zipFile;

// The text of a packed office document (DOCX, ODT, XLSX, PPTX) up to that many characters; null when it is
// none. Paragraphs and cells end with "\n".
QString officeText(zipFile &document, qsizetype limit);
