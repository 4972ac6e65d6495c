/*
 * Holds the tables that describe the inspector's fields, and the functions that look them up. An
 * entry joins a tag and a title, often with a source whose type decides where the text is read:
 * IptcText codes refer to the XMP record, StringType codes to the item's details. The plain table
 * is reached through fieldWithTag(), while xmpFields() and contactFields() hand out whole tables
 * in the order given here. titleOfField() fills in the titles that are left empty.
 */
#include "inspector/sections/inspectorfields.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "search/query/findcodes.h"

using Tag = VXInspectorFieldTag;

// These entries name their members, so those left out, such as the source, keep their defaults.
static constexpr InspectorField plainTable[] = {
    {.tag = Tag::Name, .title = Text::Name, .lines = 2},
    {.tag = Tag::Comment, .title = Text::Comment, .lines = 2},
    {.tag = Tag::FinderTags, .title = Text::Tags, .isClearable = true},
    {.tag = Tag::SerialNumber, .title = Text::SerialNumber},
    {.tag = Tag::CatalogLocation, .title = Text::Location},
    {.tag = Tag::Extra1, .title = {}, .lines = 2},
    {.tag = Tag::Extra2, .title = {}, .lines = 2},
    {.tag = Tag::Extra3, .title = {}, .lines = 2},
    {.tag = Tag::Extra4, .title = {}, .lines = 2},
    {.tag = Tag::Extra5, .title = {}, .lines = 2},
    {.tag = Tag::DiscYear, .title = Text::Year},
};

// The values are positional: tag, title, source, visibility ID, lines, comparison code and whether
// the field can be cleared. Entries that stop early take the defaults for the rest. Urgency and
// Categories have no tag of their own, so fieldWithTag() can't find them and Comparison skips
// them.
static constexpr InspectorField xmpTable[] = {
    {Tag::Keywords, Text::Keywords, IptcText::Keywords, "XMPKeywordsID", 1, FindIptc::Keyword, true},
    {Tag::Caption, Text::Caption, IptcText::Caption, "XMPCaptionID", 4, FindIptc::Caption, true},
    {Tag::AltText, Text::AlternativeText, StringType::AltText, "XMPAltTextID", 3, FindIptc::AltText, true},
    {Tag::ExtendedDescription, Text::ExtendedDescription, StringType::ExtendedDescription, "XMPExtDescrID", 3,
        FindIptc::ExtendedDescription, true},
    {Tag::ObjectName, Text::Title, IptcText::ObjectName, "XMPObjectNameID", 1, FindIptc::ObjectName, true},
    {Tag::CaptionWriter, Text::CaptionWriter, IptcText::CaptionWriter, "XMPCaptionWriterID", 1,
        FindIptc::CaptionWriter, true},
    {Tag::Headline, Text::Headline, IptcText::Headline, "XMPHeadlineID", 1, FindIptc::Headline, true},
    {Tag::Instructions, Text::Instructions, IptcText::Instructions, "XMPInstructionsID", 1,
        FindIptc::Instructions, true},
    {Tag::Credits, Text::Credit, IptcText::Credit, "XMPCreditsID", 1, FindIptc::Credit, true},
    {Tag::Source, Text::Source, IptcText::Source, "XMPSourceID", 1, FindIptc::Source, true},
    {Tag::Location, Text::Location, IptcText::SubLocation, "XMPLocationID", 1, FindIptc::Location, true},
    {Tag::City, Text::City, IptcText::City, "XMPCityID", 1, FindIptc::City, true},
    {Tag::State, Text::StateOrProvince, IptcText::State, "XMPStateID", 1, FindIptc::State, true},
    {Tag::Country, Text::Country, IptcText::Country, "XMPCountryID", 1, FindIptc::Country, true},
    {Tag::XmpDate, Text::DateCreated, IptcText::DateLong, "XMPDateID"},
    {Tag::None, Text::Urgency, IptcText::Urgency, "XMPUrgencyID"},
    {Tag::None, Text::Categories, IptcText::Category, "XMPCategoriesID"},
    {Tag::Copyright, Text::Copyright, IptcText::CopyrightNotice, "XMPCopyrightID", 1, FindIptc::Copyright,
        true},
    {Tag::CopyrightUrl, Text::CopyrightWebsite, StringType::CopyrightUrl, "XMPCopyrightURLID"},
    {Tag::UsageTerms, Text::UsageTerms, IptcText::UsageTerms, "XMPUsageTermsID", 1, FindIptc::UsageTerms,
        true},
    {Tag::Transmission, Text::JobID, IptcText::TransmissionReference, "XMPTransmissionID"},
    {Tag::People, Text::People, IptcText::Persons, "XMPPeopleID", 1, {}, true},
    {Tag::DigitalSource, Text::DigitalSourceType, StringType::DigitalSource, "XMPDigitalSourceID"},
    {Tag::DataMining, Text::DataMining, StringType::DataMining, "XMPDataMiningID"},
};

static constexpr InspectorField contact(Tag tag, TextID title, const char *visibilityID, quint16 comparison)
{
    // The tag doubles as the source, so the numbers of the contact tags have to equal the codes in
    // StringType. Fields made here take one line and can be cleared.
    return {tag, title, StringType::Code(tag), visibilityID, 1, comparison, true};
}

// The first two are read from the record and therefore can't use contact(), which makes a
// StringType source.
static constexpr InspectorField contactTable[] = {
    {Tag::Byline, Text::Creator, IptcText::Byline, "XMPBylineID", 1, FindIptc::Author, true},
    {Tag::BylineTitle, Text::CreatorJobTitle, IptcText::BylineTitle, "XMPBylineTitleID", 1,
        FindIptc::AuthorTitle, true},
    contact(Tag::ContactAddress, Text::Address, "XMPContactAddressID", FindIptc::ContactAddress),
    contact(Tag::ContactPostalCode, Text::PostalCode, "XMPContactPostalID", FindIptc::ContactPostalCode),
    contact(Tag::ContactCity, Text::City, "XMPContactCityID", FindIptc::ContactCity),
    contact(Tag::ContactState, Text::StateOrProvince, "XMPContactStateID", FindIptc::ContactState),
    contact(Tag::ContactCountry, Text::Country, "XMPContactCountryID", FindIptc::ContactCountry),
    contact(Tag::ContactPhone, Text::Phone, "XMPContactPhoneID", FindIptc::ContactPhone),
    contact(Tag::ContactEmail, Text::Email, "XMPContactEmailID", FindIptc::ContactEmail),
    contact(Tag::ContactWebsite, Text::Website, "XMPContactWebsiteID", FindIptc::ContactWebsite),
};

std::span<const InspectorField> xmpFields()
{
    // The span refers to a static table, so pointers to its entries stay valid until the program
    // ends. Comparison keeps such pointers.
    return xmpTable;
}

std::span<const InspectorField> contactFields()
{
    return contactTable;
}

const InspectorField *fieldWithTag(Tag tag)
{
    for (const auto fields : {std::span<const InspectorField>(plainTable), xmpFields(), contactFields()}) {
        for (const InspectorField &field : fields) {
            // Tag::None is refused because several entries share it, and the first of them would
            // be returned for all.
            if (field.tag == tag && tag != Tag::None)
                return &field;
        }
    }
    return nullptr;
}

QString titleOfField(const InspectorField &field)
{
    // Tag::Extra3 is two above Tag::Extra1 and so asks for the name of extra field 3. This needs
    // consecutive tags, and no other field may have an empty title.
    return field.title ? field.title() : prefGetExtraFieldName(int(field.tag) - int(Tag::Extra1) + 1);
}

int codeOfField(const InspectorField &field)
{
    // The number no longer tells which enum it came from, so a caller that needs to know has to
    // look at the source itself.
    return std::visit([](auto code) { return int(code); }, field.source);
}
