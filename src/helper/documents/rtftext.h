#pragma once

#include <QByteArrayView>
#include <QString>

// The text of an RTF document up to that many characters, without what stands in its margins, notes and
// fields. Paragraphs end with "\n", cells of tables with a tab.
QString rtfText(QByteArrayView document, qsizetype limit);
