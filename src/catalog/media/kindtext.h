#pragma once

#include <QString>

// What people call the kind of an item, told by the values of its ItemRecord and its name: "Folder", "JPEG
// image". Null for applications and for items without a name. Any thread.
QString VXWorkspaceCopyKindString(quint32 flags, quint32 creator, quint32 type, const QString &name);

// What follows the last point of the last part of a path; empty for "README" and ".profile".
QStringView pathExtension(QStringView path);
