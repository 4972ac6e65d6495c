#pragma once

#include <QString>

// Files that hold one address or a few words. Each is empty when the file has none; an address is never cut.
QString webLocationText(const QString &path, quint32 limit); // .webloc, .mailtoloc
QString internetShortcutText(const QString &path); // .url
QString clippingText(const QString &path, quint32 limit);

// The metadata.xml of a package for a media store: its main values, and then all of it.
QString miReadiTunesProducerMetadata(const QString &path);
