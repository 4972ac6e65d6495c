#pragma once

#include <QString>

// The kind of an item as shown to people, such as "Folder" or "JPEG image". It's based on the item's name and
// the values of its ItemRecord. Null for applications and for items without a name. Any thread.
QString VXWorkspaceCopyKindString(quint32 flags, quint32 creator, quint32 type, const QString &name);

// The part after the last dot in the file's name; empty for "README" and ".profile".
QStringView pathExtension(QStringView path);
