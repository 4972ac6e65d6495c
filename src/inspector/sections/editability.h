#pragma once

class VextalItem;

// What people may type into. Locked catalogues, media that are away, files without the right to write and
// Prefs::forbidChanges each take some of it away.
bool itemIsOnline(const VextalItem &item); // its file can be reached, and may be changed
bool takesNameAndComment(const VextalItem &item);
bool takesMetadata(const VextalItem &item); // XMP and annotations
bool takesExif(const VextalItem &item);
