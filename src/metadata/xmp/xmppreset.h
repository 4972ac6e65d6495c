#pragma once

#include <QByteArrayView>
#include <QString>

// The program's own text format for a set of XMP values: lines such as <xmpRating>3</xmpRating> inside
// <XMPPreset>. It isn't parsed as XML, so values aren't escaped.

// Adds a line, and the opening tag before the first one. Does nothing if the value is empty.
void xmpAddStringToPresetXML(QString &xml, const QString &value, const QString &tag);
// Null if the packet has none of these values or cannot be read.
QString xmpConvertXMPtoTavrolindPresetXML(QByteArrayView packet);
