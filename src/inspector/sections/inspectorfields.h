#pragma once

#include "catalog/items/vextalitem.h"
#include "core/text/textid.h"

#include <QString>
#include <optional>
#include <span>
#include <variant>

// Identifies the value in a row. The numbers up to 59 and from 1120 to 1131 are those of StringType.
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

    // The texts of these rows arrive later than the rows.
    FolderContents = 33001,
    SyncStatus,
};

// Everything that the inspector knows about an editable field.
struct InspectorField {
    VXInspectorFieldTag tag;
    TextID title; // none if people name the field themselves
    // Where its text comes from, for fields of the XMP section.
    std::variant<IptcText::Code, StringType::Code> source = {};
    const char *visibilityID = nullptr; // for sectionVisible(); null if it is always shown
    int lines = 1; // minimum number of lines while it's edited
    std::optional<quint16> findComparison = {}; // a FindIptc comparison
    bool isClearable = false; // people can clear it in all selected items at once
};

// The fields of the XMP section and of the contact block at its end, in the order they are shown.
std::span<const InspectorField> xmpFields();
std::span<const InspectorField> contactFields();

const InspectorField *fieldWithTag(VXInspectorFieldTag tag); // null for values that can't be edited
QString titleOfField(const InspectorField &field);
int codeOfField(const InspectorField &field); // the MetadataField::code of a field in the XMP section
