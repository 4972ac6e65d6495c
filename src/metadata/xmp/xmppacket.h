#pragma once

#include <QByteArrayView>
#include <QString>
#include <functional>
#include <optional>

// Checks whether the toolkit can safely parse this packet. The toolkit is recursive and compares each element
// with all its siblings, so a few megabytes of malicious XMP could crash the program or block it for hours.
// Returns the packet in UTF-8, so that the toolkit gets exactly the text that was checked; empty if it isn't
// safe.
std::optional<QByteArray> reasonableXmp(QByteArrayView packet);
// Whether the toolkit would replace some letters with spaces, in a packet that reasonableXmp() has not
// changed.
bool toolkitLosesLetters(QByteArrayView packet);

// Reads the whole file and visits each complete packet in order until `visit` returns false. Returns 0, or
// the error if the file cannot be opened. If reading fails later, the scan just ends.
int scanForXmpPackets(const QString &path, const std::function<bool(QByteArrayView packet)> &visit);

// Returns the bytes from the first packet marker to the end of the last packet, or all bytes if there is no
// marker.
QByteArrayView withoutBytesAroundPacket(QByteArrayView bytes);

// Finds the packet near the beginning of a PDF, right after its length. Returns 0 even if there is none or it
// is empty, and Result::Failed if it is damaged.
int findPdfPacket(const QString &path, QByteArray *packet);
