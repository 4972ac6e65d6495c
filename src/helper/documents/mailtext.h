#pragma once

#include <QString>

// Returns the From, To, Cc, Bcc and Subject lines of an email (.eml, .emlx), an empty line, and the beginning
// of its text, up to `limit` characters (0: all of it).
QString miReadAppleMailFiles(const QString &path, quint32 limit);
