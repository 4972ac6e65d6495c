#pragma once

#include "catalog/database/sharedfile.h"

#include <QMap>

// Short codes that people type between delimiters, and the longer texts that replace them. Stored as a
// property list and shared by everyone who uses the open database. Use this on the main thread.
class TextReplacements {
public:
    using Texts = QMap<QString, QString>; // the key is the code

    static TextReplacements &singleton();

    const Texts &texts(); // reads the current file
    Result state(); // if not 0, the file can't be read and texts() is empty
    Result change(const std::function<void(Texts &)> &edit); // if this fails, nothing has changed

    static QChar delimiter(); // surrounds codes, so it can't be part of one
    static bool canBeCode(const QString &text);
    static bool canBeDelimiter(const QString &text, const Texts &texts);

private:
    TextReplacements();

    SharedFile::Take take();

    SharedFile m_file;
    Texts m_texts;
};
