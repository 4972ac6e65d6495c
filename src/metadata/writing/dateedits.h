#pragma once

struct EditedMetadata;

// Sets the date created in XMP and IPTC. Many programs copy the capture date there, so such a copy follows a
// corrected capture date. The capture date itself is written by editExif().
void editDateCreated(EditedMetadata &edited);
