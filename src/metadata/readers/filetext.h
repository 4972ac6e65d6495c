#pragma once

#include <QStringList>
#include <functional>

// Gets the text of a file that is in no catalog, just as a catalog's text excerpt would have it.
// `textFileSuffixes` are further suffixes that people have listed as plain text.

// Empty if the file has no text. `limit` counts bytes in plain text files and characters in all others. Any
// thread may call this. It waits for Glintwick and calls `isWanted` from time to time.
QString textOfFile(const QString &path, quint32 limit, const QStringList &textFileSuffixes = {},
    const std::function<bool()> &isWanted = {});
