#pragma once

#include <QByteArrayView>
#include <QString>

// The program's own text for a set of XMP values: lines such as <xmpRating>3</xmpRating> inside <XMPPreset>.
// It is read back by plain scanning, so values stand in it as they are.

// Adds a line, and before the first one the text's beginning. Nothing for an empty value.
void xmpAddStringToPresetXML(QString &xml, const QString &value, const QString &tag);
// Null for a packet that holds none of these values, or that cannot be read.
QString xmpConvertXMPtoTavrolindPresetXML(QByteArrayView packet);
