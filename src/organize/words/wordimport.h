#pragma once

#include <QByteArray>
#include <QStringList>

// The keywords of a text file of another program: one a line, levels separated by "|" or by tabs. A line that
// begins with tabs lies below the last one that begins with fewer. None for a file that is no text.
QStringList wordsOfTextFile(QByteArrayView file);
