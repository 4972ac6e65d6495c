#pragma once

#include "catalog/database/sharedfile.h"

#include <QMap>

// The short codes that people type between delimiters, and the texts that then take their place: the
// dictionary of a property list, for everybody who works with the open database. Main thread.
class TextReplacements {
public:
    using Texts = QMap<QString, QString>; // by their codes

    static TextReplacements &singleton();

    const Texts &texts(); // as the file has them now
    Result state(); // not 0: the file cannot be read, and texts() is empty
    Result change(const std::function<void(Texts &)> &edit); // after a failure nothing has changed

    static QChar delimiter(); // stands before and after a code, and in none
    static bool canBeCode(const QString &text);
    static bool canBeDelimiter(const QString &text, const Texts &texts);

private:
    TextReplacements();

    SharedFile::Take take();

    SharedFile m_file;
    Texts m_texts;
};
