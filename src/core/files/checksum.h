#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

// The MD5 digest (16 bytes) of a file of any size. `progress` is called after every 64 MiB.
int csGetCheckSum(const QString &path, QByteArray *digest, const std::function<void()> &progress = {});
// Returns 0 if the file has this checksum, Result::Failed if it has a different one, or else the reason why
// it couldn't be read. `goesOn` is called after every megabyte; if it returns false, the result is
// Result::Cancelled.
int csVerifyChecksumForFile(
    const QString &path, const QString &checksum, const std::function<bool()> &goesOn);
QString csMakeStringFromChecksum(QByteArrayView digest);

// The CRC-32 of gzip and ZIP. To continue with more data, pass the previous checksum as `initial`.
quint32 crc32withInitialCrc32(QByteArrayView data, quint32 initial = 0);
