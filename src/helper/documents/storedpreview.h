#pragma once

#include <QByteArray>
#include <QString>

// The picture (or PDF) that a program has stored in its document to be shown for it: presentations, layouts,
// drawings and books, be they archives, folders or plain files. Empty when there is none.
QByteArray storedPreview(const QString &path);
