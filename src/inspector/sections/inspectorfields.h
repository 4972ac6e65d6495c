#pragma once

#include "catalog/items/vextalitem.h"
#include "core/text/textid.h"

#include <QString>
#include <optional>
#include <span>
#include <variant>

// Which value a row holds. Up to 59 and from 1120 to 1131 these are the numbers of StringType.
enum class VXInspectorFieldTag : quint32 {
    None = 0,
    Name = 12,
    Comment = 19,
    Label = 20,
    SerialNumber = 21,
    CatalogLocation,
    Extra1,
    Extra2,
    Extra3,
    Extra4,
    Extra5,
    DiscYear,

    Caption = 40,
    City,
    State,
    Country,
    Location,
    ObjectName,
    Headline,
    CaptionWriter,
    Instructions,
    Byline,
    Credits,
    Source,
    Copyright,
    UsageTerms,
    BylineTitle,
    XmpDate,
    Transmission,
    CopyrightUrl = 59,

    SongTitle = 101,
    Album,
    Artist,
    Year,
    Genre,
    Created,
    Modified,
    Size,
    Isrc,
    Checksum,
    Codec,
    CameraModel,
    CameraMaker,
    Lens,
    ExifDate,
    Position,
    ViewDirection,
    Altitude,
    CaptureFrameRate,
    ImageId,

    ContactAddress = 1120,
    ContactCity,
    ContactState,
    ContactPostalCode,
    ContactCountry,
    ContactPhone,
    ContactEmail,
    ContactWebsite,
    AltText,
    ExtendedDescription,
    DigitalSource,
    DataMining,
    Composer = 1140,

    FinderTags = 32001,
    Keywords,
    People,
    Annotation,
    Excerpt = 32006,
    Rating,
    DiscGenre,
    MediaType,

    // Their texts come later than their rows.
    FolderContents = 33001,
    SyncStatus,
};

// All that the inspector knows of a field that people write.
struct InspectorField {
    VXInspectorFieldTag tag;
    TextID title; // none: people name it
    std::variant<IptcText::Code, StringType::Code> source = {}; // of its text, in the XMP section
    const char *visibilityID = nullptr; // for sectionVisible(); null: always shown
    int lines = 1; // at least, while it is edited
    std::optional<quint16> findComparison = {}; // FindIptc
    bool isClearable = false; // in all selected items at once
};

// The fields of the XMP section, and of the contact block at its end, in the order in which they are shown.
std::span<const InspectorField> xmpFields();
std::span<const InspectorField> contactFields();

const InspectorField *fieldWithTag(VXInspectorFieldTag tag); // null for values that nobody writes
QString titleOfField(const InspectorField &field);
int codeOfField(const InspectorField &field); // MetadataField::code, of one in the XMP section
