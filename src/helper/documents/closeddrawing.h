#pragma once

#include <QByteArray>

// Returns an SVG drawing without anything that would make the renderer read other files. Only embedded bitmap
// pictures and references to its own elements remain. Empty if the drawing isn't well-formed XML.
QByteArray closedDrawing(const QByteArray &svg);
