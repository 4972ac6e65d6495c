#pragma once

#include <QByteArray>
#include <QStringList>

// Reads keywords from a text file, such as one exported by another program. Each line has one keyword, whose
// levels are separated by "|" or tabs. A line that starts with tabs belongs below the last line that starts
// with fewer. Returns nothing if it isn't a text file.
QStringList wordsOfTextFile(QByteArrayView file);
