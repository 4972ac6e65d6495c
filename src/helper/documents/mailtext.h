#pragma once

#include <QString>

// The lines From, To, Cc, Bcc and Subject of a mail (.eml, .emlx), and behind an empty line the beginning of
// its text, of at most that many characters (0: any number).
QString miReadAppleMailFiles(const QString &path, quint32 limit);
