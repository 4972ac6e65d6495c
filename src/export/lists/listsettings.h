#pragma once

#include "core/preferences/pref.h"
#include "core/text/textid.h"

#include <bitset>
#include <span>

enum class ListFormat { Text, IndentedText, Xml, Canister };

// What people choose to have in a list. The dialog has a box for each.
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
    Always, // no box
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
inline const Pref<int> listDateForm{"expCatDateFormatIndex", 0, {0, 7}}; // of exportMakeDateTimeString()
inline const Pref<int> listFolderDepth{"expFolderDepth", 0, {0, 5}}; // of setupDepthPopup()
inline const Pref<QString> listPathDivider{"exportPathDivider", ":"}; // its first character counts
inline const Pref<QString> listNameHeader{"exportNameHeader"}; // empty: "Name"
}

struct ListSettings {
    static ListSettings chosen(); // as the preferences have them now

    ListFormat format = ListFormat::Text;
    int dateForm = 0;
    int levels = 0; // of folders; 0: all
    std::bitset<ListPart::Count> parts;
    QChar divider = ':';
    QString nameHeader;

    bool has(ListPart::Code part) const { return part == ListPart::Always || parts.test(part); }
};
