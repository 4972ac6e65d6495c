#pragma once

#include <QString>

// People rename photos without converting them, and some programs save another format than the suffix says.
// Tools and tables rely on the suffix. So this returns the path with a suffix that fits the content, such as
// "photo.jpg.png", or the path itself if its suffix is right or the first bytes don't tell the format.
QString nameByContent(const QString &path);
