#pragma once

#include <QString>

// People rename photos without converting them, and some programs save another format than the name says.
// Tools and tables go by the suffix: this is the path with the one that fits the content, such as
// "photo.jpg.png". The path itself when its suffix fits, or when the first bytes don't tell.
QString nameByContent(const QString &path);
