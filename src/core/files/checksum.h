#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

// The MD5 digest (16 bytes) of a file of any size; the callback is called between windows of 64 MiB.
int csGetCheckSum(const QString &path, QByteArray *digest, const std::function<void()> &progress = {});
// 0 when the file has this checksum, Result::Failed when it has another, else why it was not read. `goesOn`
// is asked after every megabyte: Result::Cancelled.
int csVerifyChecksumForFile(
    const QString &path, const QString &checksum, const std::function<bool()> &goesOn);
QString csMakeStringFromChecksum(QByteArrayView digest);

// The checksum of gzip and ZIP, continued from that of the data before.
quint32 crc32withInitialCrc32(QByteArrayView data, quint32 initial = 0);
