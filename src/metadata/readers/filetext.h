#pragma once

#include <QStringList>
#include <functional>

// The words in a file, as its excerpt in a catalogue would have them, for files that are in none.
// `textFileSuffixes` are the ends of names that people have listed as plain text.

// Empty when it has none. The limit counts the bytes of plain text and the characters of all else. From any
// thread; it waits for Glintwick, and asks `isWanted` now and then.
QString textOfFile(const QString &path, quint32 limit, const QStringList &textFileSuffixes = {},
    const std::function<bool()> &isWanted = {});
