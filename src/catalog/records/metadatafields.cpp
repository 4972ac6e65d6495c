/*
 * Keeps a fixed table that ties the number of each value to its form, its title and the names it
 * goes by in getters, presets, paste preferences, XMP properties and exiftool tags.
 * metadataFields() lends out the whole table in its order, for callers that go through all values,
 * while metadataField() looks up a single row by its number with the help of first(). Both hand
 * out views of the same constant rows, which live as long as the program. So callers may keep the
 * pointers, needn't free anything, and can read them on any thread without a lock.
 */
#include "catalog/records/metadatafields.h"

#include "catalog/records/fields.texts.h"
#include "catalog/records/stringtypes.h"
#include "core/text/common.texts.h"

#include <algorithm>

using Form = MetadataField::Form;

// Cells are matched to members by position, and a row may stop early: the one for Rating ends
// after its exiftool tag, so both twins stay null and its detail stays unset. A row that has a
// detail but no twins must therefore write nullptr twice first, as ContactCity does. The order
// matters too, because metadataFields() passes it on to presets. A StringType as the code doesn't
// imply a detail, since the Label row has none. Contact values lie one step deeper in XMP, so
// their property has two names joined by "/", while their exiftool tag is a single name such as
// "XMP-iptcCore:CreatorCity".
static constexpr MetadataField table[] = {
    {IptcText::Caption, Form::LocalizedText, Text::Caption, "IPTCCaption", "xmpCaption", "cpmXMPCaption",
        "dc:description", "XMP-dc:Description", "IPTC:Caption-Abstract", "IFD0:ImageDescription"},
    {IptcText::ObjectName, Form::LocalizedText, Text::Title, "IPTCObjectName", "xmpObjectName",
        "cpmXMPObjectName", "dc:title", "XMP-dc:Title", "IPTC:ObjectName"},
    {IptcText::CaptionWriter, Form::Text, Text::CaptionWriter, "IPTCCaptionWriter", "xmpCaptionWriter",
        "cpmXMPCaptionWriter", "photoshop:CaptionWriter", "XMP-photoshop:CaptionWriter",
        "IPTC:Writer-Editor"},
    {IptcText::Headline, Form::Text, Text::Headline, "XMPHeadline", "xmpHeadline", "cpmXMPHeadline",
        "photoshop:Headline", "XMP-photoshop:Headline", "IPTC:Headline"},
    {IptcText::Instructions, Form::Text, Text::Instructions, "XMPInstructions", "xmpInstructions",
        "cpmXMPInstructions", "photoshop:Instructions", "XMP-photoshop:Instructions",
        "IPTC:SpecialInstructions"},
    {IptcText::Byline, Form::FirstOfList, Text::Creator, "IPTCByline", "xmpByline", "cpmXMPContactAuthor",
        "dc:creator", "XMP-dc:Creator", "IPTC:By-line", "IFD0:Artist"},
    {IptcText::BylineTitle, Form::Text, Text::CreatorJobTitle, "XMPBylineTitle", "xmpBylineTitle",
        "cpmXMPContactTitleAuthor", "photoshop:AuthorsPosition", "XMP-photoshop:AuthorsPosition",
        "IPTC:By-lineTitle"},
    {IptcText::Credit, Form::Text, Text::Credit, "XMPCredit", "xmpCredit", "cpmXMPCredit", "photoshop:Credit",
        "XMP-photoshop:Credit", "IPTC:Credit"},
    {IptcText::Source, Form::Text, Text::Source, "XMPSource", "xmpSource", "cpmXMPSource", "photoshop:Source",
        "XMP-photoshop:Source", "IPTC:Source"},
    {IptcText::SubLocation, Form::Text, Text::Location, "IPTCLocation", "xmpLocation", "cpmXMPLocation",
        "Iptc4xmpCore:Location", "XMP-iptcCore:Location", "IPTC:Sub-location"},
    {IptcText::City, Form::Text, Text::City, "IPTCCity", "xmpCity", "cpmXMPCity", "photoshop:City",
        "XMP-photoshop:City", "IPTC:City"},
    {IptcText::State, Form::Text, Text::StateOrProvince, "IPTCState", "xmpState", "cpmXMPState",
        "photoshop:State", "XMP-photoshop:State", "IPTC:Province-State"},
    {IptcText::Country, Form::Text, Text::Country, "IPTCCountry", "xmpCountry", "cpmXMPCountry",
        "photoshop:Country", "XMP-photoshop:Country", "IPTC:Country-PrimaryLocationName"},
    {IptcText::CopyrightNotice, Form::LocalizedText, Text::Copyright, "IPTCCopyright", "xmpCopyright",
        "cpmXMPCopyright", "dc:rights", "XMP-dc:Rights", "IPTC:CopyrightNotice", "IFD0:Copyright"},
    {IptcText::UsageTerms, Form::LocalizedText, Text::UsageTerms, "IPTCUsageTerms", "xmpUsageTerms",
        "cpmXMPUsageTerms", "xmpRights:UsageTerms", "XMP-xmpRights:UsageTerms"},
    {IptcText::Keywords, Form::Keywords, Text::Keywords, "IPTCKeywordsWithComma", "xmpKeywords",
        "cpmXMPKeywords", "dc:subject", "XMP-dc:Subject", "IPTC:Keywords"},
    {IptcText::DateIso, Form::Date, Text::DateCreated, "XMPDate", "xmpDate", "cpmXMPDateCreated",
        "photoshop:DateCreated", "XMP-photoshop:DateCreated", "IPTC:DateCreated"},
    {IptcText::Persons, Form::People, Text::People, "IPTCPersons", "xmpPersons", "cpmXMPPersons",
        "Iptc4xmpExt:PersonInImage", "XMP-iptcExt:PersonInImage", "IPTC:Contact"},
    {IptcText::Rating, Form::Rating, Text::Rating, "rating", "xmpRating", "cpmXMPRating", "xmp:Rating",
        "XMP-xmp:Rating"},
    {StringType::Label, Form::Label, Text::Label, "label", "xmpLabelName", "cpmLabel", "xmp:Label",
        "XMP-xmp:Label"},
    {IptcText::TransmissionReference, Form::Text, Text::JobID, "IPTCJobID", "xmpJobID", "cpmXMPJobID",
        "photoshop:TransmissionReference", "XMP-photoshop:TransmissionReference",
        "IPTC:OriginalTransmissionReference"},
    {IptcText::CustomFields, Form::Annotations, Text::Annotations, "Annotations", "xmpAllAnnotations",
        "cpmXMPAnnotations", "expressionmedia:UserFields", "XMP-expressionmedia:UserFields"},
    {StringType::ContactAddress, Form::Text, Text::ContactAddress, "XMPContactAddress", "xmpContactAddress",
        "cpmXMPContactAddress", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiAdrExtadr",
        "XMP-iptcCore:CreatorAddress", nullptr, nullptr, ItemDetail::ContactAddress},
    {StringType::ContactCity, Form::Text, Text::ContactCity, "XMPContactCity", "xmpContactCity",
        "cpmXMPContactCity", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiAdrCity",
        "XMP-iptcCore:CreatorCity", nullptr, nullptr, ItemDetail::ContactCity},
    {StringType::ContactState, Form::Text, Text::ContactState, "XMPContactState", "xmpContactState",
        "cpmXMPContactState", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiAdrRegion",
        "XMP-iptcCore:CreatorRegion", nullptr, nullptr, ItemDetail::ContactState},
    {StringType::ContactPostalCode, Form::Text, Text::ContactPostalCode, "XMPContactPostal",
        "xmpContactZIPCode", "cpmXMPContactZIP", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiAdrPcode",
        "XMP-iptcCore:CreatorPostalCode", nullptr, nullptr, ItemDetail::ContactPostalCode},
    {StringType::ContactCountry, Form::Text, Text::ContactCountry, "XMPContactCountry", "xmpContactCountry",
        "cpmXMPContactCountry", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiAdrCtry",
        "XMP-iptcCore:CreatorCountry", nullptr, nullptr, ItemDetail::ContactCountry},
    {StringType::ContactPhone, Form::Text, Text::ContactPhone, "XMPContactPhone", "xmpContactPhone",
        "cpmXMPContactPhone", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiTelWork",
        "XMP-iptcCore:CreatorWorkTelephone", nullptr, nullptr, ItemDetail::ContactPhone},
    {StringType::ContactEmail, Form::Text, Text::ContactEmail, "XMPContactEmail", "xmpContactEmail",
        "cpmXMPContactEmail", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiEmailWork",
        "XMP-iptcCore:CreatorWorkEmail", nullptr, nullptr, ItemDetail::ContactEmail},
    {StringType::ContactWebsite, Form::Text, Text::ContactWebsite, "XMPContactWebsite", "xmpContactWebsite",
        "cpmXMPContactWebsite", "Iptc4xmpCore:CreatorContactInfo/Iptc4xmpCore:CiUrlWork",
        "XMP-iptcCore:CreatorWorkURL", nullptr, nullptr, ItemDetail::ContactWebsite},
    {StringType::AltText, Form::LocalizedText, Text::AlternativeText, "XMPAltTextString", "xmpAltText",
        "cpmXMPAltText", "Iptc4xmpCore:AltTextAccessibility", "XMP-iptcCore:AltTextAccessibility", nullptr,
        nullptr, ItemDetail::AltText},
    {StringType::ExtendedDescription, Form::LocalizedText, Text::ExtendedDescription,
        "XMPExtendedDescrString", "xmpExtDescription", "cpmXMPExtDescription",
        "Iptc4xmpCore:ExtDescrAccessibility", "XMP-iptcCore:ExtDescrAccessibility", nullptr, nullptr,
        ItemDetail::ExtendedDescription},
    {StringType::CopyrightUrl, Form::Text, Text::CopyrightWebsite, "XMPCopyrightURL", "xmpCopyrightURL",
        "cpmXMPCopyright", "xmpRights:WebStatement", "XMP-xmpRights:WebStatement", nullptr, nullptr,
        ItemDetail::CopyrightUrl},
    {StringType::DigitalSource, Form::Text, Text::DigitalSourceType, "XMPDigitalSource", "xmpDigitalSource",
        "cpmXMPCopyright", "Iptc4xmpExt:DigitalSourceType", "XMP-iptcExt:DigitalSourceType", nullptr, nullptr,
        ItemDetail::DigitalSourceType},
    {StringType::DataMining, Form::Text, Text::DataMining, "XMPDataMining", "xmpDataMining",
        "cpmXMPCopyright", "plus:DataMining", "XMP-plus:DataMining", nullptr, nullptr,
        ItemDetail::DataMining},
};

// Goes through the rows from the top and returns the first that passes the test, or null if none
// does. The test is a template argument, so a lookup by another member only needs another lambda.
// If two rows passed, the later one could never be found this way, so what is tested should be
// unique in the table.
static const MetadataField *first(auto test)
{
    // The table is a plain array of constant rows, so the iterator found here is already a pointer
    // to the row and can be returned without a copy.
    const auto found = std::ranges::find_if(table, test);
    // The end of the array points behind the last row and must not be read. Callers get null
    // instead, which they can test without knowing the table.
    return found == std::end(table) ? nullptr : found;
}

// Callers that loop over the rows have to expect empty cells: Caption has both an IPTC and an EXIF
// twin, City only the IPTC one, and UsageTerms neither. For the contact rows, both twins are null
// but the detail is set.
std::span<const MetadataField> metadataFields()
{
    // The span takes its length from the array, so a new row is included without a change here. It
    // only refers to the rows and doesn't own them.
    return table;
}

const MetadataField *metadataField(int code)
{
    // For example, 1121 is StringType::ContactCity, the number after ContactAddress = 1120, and
    // leads to the row whose getter is "XMPContactCity" and whose detail is
    // ItemDetail::ContactCity.
    return first([code](const MetadataField &field) { return field.code == code; });
}
