#pragma once

#include "core/text/textid.h"

class VextalItem;

// Which values people can edit. Locked catalogs, missing disks, read-only files and Prefs::forbidChanges all
// restrict this.
bool itemIsOnline(const VextalItem &item); // true if its file is available and can be changed
TextID whyNotEditable(const VextalItem &item); // if people can't change its name and comment
bool takesMetadata(const VextalItem &item); // true if the item can have XMP values and annotations
// If it doesn't take metadata. Null if that isn't due to its file.
TextID whyFileTakesNoMetadata(const VextalItem &item);
bool takesExif(const VextalItem &item);
