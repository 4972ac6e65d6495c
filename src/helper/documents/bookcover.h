#pragma once

#include <QByteArray>

class zipFile;

// The cover picture of an electronic book (EPUB); empty when it has none.
QByteArray bookCover(zipFile &book);
