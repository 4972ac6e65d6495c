#pragma once

#include <QByteArray>

// The first picture in the data, upright, with its longer side at most this long, in another format
// ("jpg", "png"). Transparent ones stand on white. Null when the data is no picture.
QByteArray resizeJPGDataAs(const QByteArray &data, int maximumSize, const QByteArray &format = "jpg");
