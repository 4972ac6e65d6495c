#pragma once

#include <QByteArray>
#include <QString>

struct tmMediaInfo;

// Returns the text of a word processing document as UTF-8, up to `limit` characters. The content decides
// which format it is, because many files have the wrong suffix.
QByteArray pmrThumbGetRTFContent(const QString &path, quint32 limit, tmMediaInfo *info);

// The same for a spreadsheet, a presentation or a Pages document.
QString officeDocumentText(const QString &path, quint32 limit);
