#pragma once

#include <QString>

// Read files with just an address or a few words. The result is empty if there is no text. Addresses are
// never truncated.
QString webLocationText(const QString &path, quint32 limit); // .webloc, .mailtoloc
QString internetShortcutText(const QString &path); // .url
QString clippingText(const QString &path, quint32 limit);

// Reads the metadata.xml of a package for a media store: first its main values, then the whole file.
QString miReadiTunesProducerMetadata(const QString &path);
