#pragma once

#include <QByteArray>
#include <QStringList>

// The keywords of a text file of another program: one a line, levels separated by "|" or by tabs. A line that
// begins with tabs lies below the last one that begins with fewer.
QStringList wordsOfTextFile(QByteArrayView file);
