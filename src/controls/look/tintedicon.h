#pragma once

#include <QIcon>

// A drawing from resources/icons, sharp at every size. Parts painted in "currentColor" follow the color
// scheme, even after you got the icon. Null if there is no such drawing.
QIcon tintedIcon(const QString &name);
QIcon tintedMenuIcon(const QString &name); // also readable on the highlighted menu entry
