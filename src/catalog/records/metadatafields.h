#pragma once

#include "catalog/records/fieldcodes.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/textid.h"

#include <optional>
#include <span>

// One value that people write about a file. All code that reads, writes, shows, searches or copies such
// values uses this table.
struct MetadataField {
    enum class Form {
        Text,
        LocalizedText, // in several languages; only the default one is used
        FirstOfList, // one entry per line; people may see only the first, and the others are kept
        Date,
        Keywords,
        People,
        Annotations,
        Rating,
        Label,
    };

    // An IptcText, or a StringType for values stored as details. Scripts and stored settings use these
    // numbers.
    int code;
    Form form;
    TextID title;
    const char *getter; // the ItemGetter that returns it
    const char *preset; // its element's name in a preset
    const char *copied; // the preference that says whether Paste Metadata includes it
    const char *property; // "photoshop:City"; "/" separates steps
    const char *exifToolTag; // "XMP-photoshop:City"
    const char *iptcTwin = nullptr; // where older programs store the same value, by exiftool's name
    const char *exifTwin = nullptr;
    std::optional<ItemDetail::Code> detail = {}; // if not set, the value is a text of the IPTC record
};

std::span<const MetadataField> metadataFields(); // in the order used by presets
const MetadataField *metadataField(int code); // null if people can't write it
