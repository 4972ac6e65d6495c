#pragma once

#include <QString>

class zipFile;

// The text of a packed word processing document (DOCX, ODT) up to that many characters; null when it is none.
// Paragraphs end with "\n".
QString officeText(zipFile &document, qsizetype limit);
