#pragma once

#include <QByteArrayView>
#include <QString>
#include <functional>
#include <optional>

// Whether the toolkit can take this packet. It calls itself for every element inside another and compares
// each element with all beside it, so that some megabytes made for it would end the program or hold it up
// for hours.
// The answer is the packet in UTF-8, so that the toolkit gets the very text that was looked at.
std::optional<QByteArray> reasonableXmp(QByteArrayView packet);
// Whether the toolkit reads blanks for some letters of a packet that reasonableXmp() has not changed.
bool toolkitLosesLetters(QByteArrayView packet);

// Reads the whole file and visits every complete packet, in order, until `visit` answers false. 0, or why
// the file could not be opened; one that cannot be read further ends there.
int scanForXmpPackets(const QString &path, const std::function<bool(QByteArrayView packet)> &visit);

// From the first mark of a packet to the end of its last one; all bytes when there is none.
QByteArrayView withoutBytesAroundPacket(QByteArrayView bytes);

// The packet that stands in the first bytes of a PDF, right behind its length. 0, also when there is none or
// it is empty; Result::Failed when it is broken.
int findPdfPacket(const QString &path, QByteArray *packet);
