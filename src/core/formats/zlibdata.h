#pragma once

#include <QByteArray>

QByteArray zlibPacked(const QByteArray &data);
// Also unpacks gzip data. Null if the data is damaged or incomplete, or would be longer than the limit: a
// small file can contain gigabytes.
QByteArray zlibUnpacked(QByteArrayView packed, qsizetype limit);
