#pragma once

#include <QByteArray>

QByteArray zlibPacked(const QByteArray &data);
// Also of a gzip file. Null for what is damaged, cut short, or would be longer than the limit: a small file
// can hold gigabytes.
QByteArray zlibUnpacked(QByteArrayView packed, qsizetype limit);
