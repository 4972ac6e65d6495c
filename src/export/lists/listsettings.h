#pragma once

#include "core/preferences/pref.h"
#include "core/text/textid.h"

#include <bitset>
#include <span>

enum class ListFormat { Text, IndentedText, Xml, Canister };

// What a list can include. The dialog has a checkbox for each.
namespace ListPart {
enum Code : int {
    CatalogInformation,
    ColumnHeaders,
    Size,
    Path,
    CatalogName,
    Created,
    Modified,
    Label,
    Comment,
    Rating,
    Tags,
    Kind,
    MediaInformation,
    Height,
    Width,
    Duration,
    Song,
    Exif,
    Iptc,
    FileCheck,
    Annotations,
    TextPreview,
    Thumbnails,
    Count,
    Always, // has no checkbox
};
}

struct ListChoice {
    ListPart::Code part;
    TextID title;
    Pref<bool> isWanted;
};
std::span<const ListChoice> listChoices(); // in the order of ListPart

namespace Prefs {
inline const Pref<ListFormat> listFormat{
    "expFileFormat", ListFormat::Text, {ListFormat::Text, ListFormat::Canister}};
inline const Pref<int> listDateForm{"expCatDateFormatIndex", 0, {0, 7}}; // for exportMakeDateTimeString()
inline const Pref<int> listFolderDepth{"expFolderDepth", 0, {0, 5}}; // for setupDepthPopup()
inline const Pref<QString> listPathDivider{"exportPathDivider", ":"}; // only the first character is used
inline const Pref<QString> listNameHeader{"exportNameHeader"}; // if empty, "Name"
}

struct ListSettings {
    static ListSettings chosen(); // reads the current preferences

    ListFormat format = ListFormat::Text;
    int dateForm = 0;
    int levels = 0; // of folders; 0 for all
    std::bitset<ListPart::Count> parts;
    QChar divider = ':';
    QString nameHeader;

    bool has(ListPart::Code part) const { return part == ListPart::Always || parts.test(part); }
};
