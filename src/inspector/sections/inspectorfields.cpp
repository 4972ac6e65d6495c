#include "inspector/sections/inspectorfields.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/preferences.h"
#include "core/text/texts.h"
#include "search/query/findcodes.h"

using Tag = VXInspectorFieldTag;

static constexpr InspectorField plainTable[] = {
    {.tag = Tag::Name, .title = 80, .lines = 2},
    {.tag = Tag::Comment, .title = 87, .lines = 2},
    {.tag = Tag::FinderTags, .title = 501, .isClearable = true},
    {.tag = Tag::SerialNumber, .title = 253},
    {.tag = Tag::CatalogLocation, .title = 254},
    {.tag = Tag::Extra1, .title = 0, .lines = 2},
    {.tag = Tag::Extra2, .title = 0, .lines = 2},
    {.tag = Tag::Extra3, .title = 0, .lines = 2},
    {.tag = Tag::Extra4, .title = 0, .lines = 2},
    {.tag = Tag::Extra5, .title = 0, .lines = 2},
    {.tag = Tag::DiscYear, .title = 113},
};

static constexpr InspectorField xmpTable[] = {
    {Tag::Keywords, 215, IptcText::Keywords, "XMPKeywordsID", 1, FindIptc::Keyword, true},
    {Tag::Caption, 211, IptcText::Caption, "XMPCaptionID", 4, FindIptc::Caption, true},
    {Tag::AltText, 2074, StringType::AltText, "XMPAltTextID", 3, FindIptc::AltText, true},
    {Tag::ExtendedDescription, 2075, StringType::ExtendedDescription, "XMPExtDescrID", 3,
        FindIptc::ExtendedDescription, true},
    {Tag::ObjectName, 214, IptcText::ObjectName, "XMPObjectNameID", 1, FindIptc::ObjectName, true},
    {Tag::CaptionWriter, 212, IptcText::CaptionWriter, "XMPCaptionWriterID", 1, FindIptc::CaptionWriter,
        true},
    {Tag::Headline, 213, IptcText::Headline, "XMPHeadlineID", 1, FindIptc::Headline, true},
    {Tag::Instructions, 221, IptcText::Instructions, "XMPInstructionsID", 1, FindIptc::Instructions, true},
    {Tag::Credits, 219, IptcText::Credit, "XMPCreditsID", 1, FindIptc::Credit, true},
    {Tag::Source, 220, IptcText::Source, "XMPSourceID", 1, FindIptc::Source, true},
    {Tag::Location, 338, IptcText::SubLocation, "XMPLocationID", 1, FindIptc::Location, true},
    {Tag::City, 223, IptcText::City, "XMPCityID", 1, FindIptc::City, true},
    {Tag::State, 224, IptcText::State, "XMPStateID", 1, FindIptc::State, true},
    {Tag::Country, 225, IptcText::Country, "XMPCountryID", 1, FindIptc::Country, true},
    {Tag::XmpDate, 222, IptcText::DateLong, "XMPDateID"},
    {Tag::None, 228, IptcText::Urgency, "XMPUrgencyID"},
    {Tag::None, 216, IptcText::Category, "XMPCategoriesID"},
    {Tag::Copyright, 227, IptcText::CopyrightNotice, "XMPCopyrightID", 1, FindIptc::Copyright, true},
    {Tag::CopyrightUrl, 3148, StringType::CopyrightUrl, "XMPCopyrightURLID"},
    {Tag::UsageTerms, 339, IptcText::UsageTerms, "XMPUsageTermsID", 1, FindIptc::UsageTerms, true},
    {Tag::Transmission, 1080, IptcText::TransmissionReference, "XMPTransmissionID"},
    {Tag::People, 856, IptcText::Persons, "XMPPeopleID", 1, {}, true},
    {Tag::None, 3121, StringType::DigitalSource, "XMPDigitalSourceID"},
    {Tag::None, 3141, StringType::DataMining, "XMPDataMiningID"},
};

static constexpr InspectorField contact(Tag tag, quint32 title, const char *visibilityID, quint16 comparison)
{
    return {tag, title, int(tag), visibilityID, 1, comparison, true};
}

static constexpr InspectorField contactTable[] = {
    {Tag::Byline, 217, IptcText::Byline, "XMPBylineID", 1, FindIptc::Author, true},
    {Tag::BylineTitle, 218, IptcText::BylineTitle, "XMPBylineTitleID", 1, FindIptc::AuthorTitle, true},
    contact(Tag::ContactAddress, 2007, "XMPContactAddressID", FindIptc::ContactAddress),
    contact(Tag::ContactPostalCode, 2008, "XMPContactPostalID", FindIptc::ContactPostalCode),
    contact(Tag::ContactCity, 223, "XMPContactCityID", FindIptc::ContactCity),
    contact(Tag::ContactState, 224, "XMPContactStateID", FindIptc::ContactState),
    contact(Tag::ContactCountry, 225, "XMPContactCountryID", FindIptc::ContactCountry),
    contact(Tag::ContactPhone, 2009, "XMPContactPhoneID", FindIptc::ContactPhone),
    contact(Tag::ContactEmail, 2010, "XMPContactEmailID", FindIptc::ContactEmail),
    contact(Tag::ContactWebsite, 2011, "XMPContactWebsiteID", FindIptc::ContactWebsite),
};

std::span<const InspectorField> xmpFields()
{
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
            if (field.tag == tag && tag != Tag::None)
                return &field;
        }
    }
    return nullptr;
}

QString titleOfField(const InspectorField &field)
{
    return field.title ? StringFromTable(1100, field.title)
                       : prefGetExtraFieldName(int(field.tag) - int(Tag::Extra1) + 1);
}
