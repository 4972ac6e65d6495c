#pragma once

#include "catalog/records/fieldcodes.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/textid.h"

#include <optional>
#include <span>

// One value that people write about a file. Whoever reads, writes, shows, searches or copies such values
// takes what it shares with the others from this table.
struct MetadataField {
    enum class Form {
        Text,
        LocalizedText, // in several languages, of which the default one counts
        FirstOfList, // further entries stay
        Date,
        Keywords,
        People,
        Annotations,
        Rating,
        Label,
    };

    int code; // IptcText, or StringType for what is kept as a detail; scripts and stored settings know it
    Form form;
    TextID title;
    const char *getter; // the ItemGetter that answers it
    const char *preset; // its element in a preset
    const char *copied; // the preference that says whether pasting metadata takes it
    int writerCode; // of addXMPFieldToFile(); 0: none
    const char *property; // "photoshop:City"; steps are separated by "/"
    const char *exifToolTag; // "XMP-photoshop:City"
    const char *iptcTwin = nullptr; // where older programs keep the same value, as exiftool calls it
    const char *exifTwin = nullptr;
    std::optional<ItemDetail::Code> detail = {}; // else it is a text of the IPTC record
};

std::span<const MetadataField> metadataFields(); // in the order of a preset
const MetadataField *metadataField(int code); // null when nobody writes it
const MetadataField *metadataFieldOfWriter(int writerCode);
