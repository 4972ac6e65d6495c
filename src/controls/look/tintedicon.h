#pragma once

#include <QIcon>

// A drawing of resources/icons, sharp at every size. What it paints in "currentColor" follows the colour
// scheme, also after the icon was handed out. Null when there is no such drawing.
QIcon tintedIcon(const QString &name);
QIcon tintedMenuIcon(const QString &name); // also seen on the entry that people are at
