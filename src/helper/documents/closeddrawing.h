#pragma once

#include <QByteArray>

// An SVG drawing without anything that would make its renderer read another file: only pictures of pixels
// that it holds itself, and references to its own elements. Empty when it is no well-formed XML.
QByteArray closedDrawing(const QByteArray &svg);
