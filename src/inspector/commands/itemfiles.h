#pragma once

#include "catalog/items/itemref.h"

#include <QHash>
#include <QStringList>

namespace platform {
struct Application;
}

// The files behind items, on the desktop. Main thread.

// Finds the files of many items, and asks for a medium that is missing only once.
class FileFinder {
public:
    bool bringMedium(quint32 catalog); // false when it is not there, even now
    // Null without the medium. The file need not exist; of an image sequence it is the first frame.
    QString path(const VextalItem &item);

private:
    QHash<quint32, bool> m_media;
};

QString firstFrameOfSequence(const QString &path); // frame_[01...24].dpx.sequence; others stay as they are

// These tell people what goes wrong.
namespace VXWorkspace {
bool canOpen(const VextalItem &item); // a file or a package
void revealVXItemInFinder(const VextalItem &item);
void openFiles(const ItemList &items); // each with its own application; many only after a question
void openFiles(const ItemList &items, const platform::Application &application);
void openFilesWithSelectApp(const ItemList &items);
// Into a folder, under free names. False when one of them is not there afterwards.
bool copyFiles(const ItemList &items, const QString &folder);
}
