#pragma once

#include <QByteArray>

// A PDF document of one page, which is the JPEG as it stands. Null when that is none.
QByteArray pdfPageOfJpeg(const QByteArray &jpeg, const QByteArray &iccProfile, const QByteArray &xmp);
