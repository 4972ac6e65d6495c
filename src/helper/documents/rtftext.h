#pragma once

#include <QByteArrayView>
#include <QString>

// Returns the text of an RTF document, up to `limit` characters, without headers, footers, notes and fields.
// Paragraphs end with "\n", table cells with a tab.
QString rtfText(QByteArrayView document, qsizetype limit);
