#pragma once

#include <QByteArray>
#include <QString>

// Returns the preview (a picture or a PDF) that a program has stored in its document: presentations, layouts,
// drawings and books, whether they are archives, folders or plain files. Empty if there is none.
QByteArray storedPreview(const QString &path);
