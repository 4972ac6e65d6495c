/*
 * Builds a combo box whose selectable entries carry a string, and keeps the chosen one equal to a
 * preference. `fill` adds the "none" entry, the fixed table and then the database's own fields;
 * `annotationMenu` selects the stored choice afterwards, and repeats both steps when the field
 * names change or a database is loaded. The choice is looked up by its string rather than by its
 * row, because headings and separators take up rows too and the number of database fields varies.
 */
#include "controls/settings/annotationmenu.h"

#include "catalog/database/database.h"
#include "catalog/records/fields.texts.h"
#include "controls/settings/settings.texts.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/text/common.texts.h"

#include <QComboBox>
#include <QStandardItemModel>

namespace {
enum class Of { Item, XMP, Contact }; // the group of the value; names of item values need no prefix

struct Entry {
    const char *selector; // null for the heading of the following values
    TextID title;
    Of of = Of::Item;

    // The prefix tells equal titles apart: `Text::City` occurs once as an XMP value and once as a
    // contact value.
    QString text() const
    {
        if (of == Of::Contact)
            return Text::XMPContactValue(Text::Contact(), title());
        return of == Of::XMP ? Text::XMPValue(title()) : title();
    }
};

// The order here is the order in the menu. The selectors are what the preference stores, so
// renaming one makes an existing choice of it unknown, and the menu then shows "none". The last
// heading has no values here because `fill` adds the database's fields below it.
constexpr Entry entries[] = {
    {"objectInfo", Text::InformationLine},
    {"filekind", Text::Kind},
    {"sizeInMB", Text::Size},
    {"creationDateString", Text::Created},
    {"modificationDateString", Text::Modified},
    {"comment", Text::Comment},
    {"finderTagsWithComma", Text::Tags},
    {nullptr, Text::EXIF},
    {"EXIFDateString", Text::CaptureDate},
    {"EXIFDateNoTimeString", Text::CaptureDateWithoutTime},
    {"EXIFCameraMaker", Text::CameraMaker},
    {"EXIFCameraModel", Text::CameraModel},
    {"EXIFLensName", Text::Lens},
    {"EXIFImageID", Text::ImageID},
    {"EXIFColorProfile", Text::ColorProfile},
    {"dimensions", Text::PixelSize},
    {"EXIFGPS", Text::GPSPosition},
    {nullptr, Text::XMP},
    {"IPTCKeywordsWithComma", Text::Keywords, Of::XMP},
    {"IPTCCaption", Text::Caption, Of::XMP},
    {"IPTCObjectName", Text::Title, Of::XMP},
    {"IPTCCaptionWriter", Text::CaptionWriter, Of::XMP},
    {"XMPHeadline", Text::Headline, Of::XMP},
    {"XMPInstructions", Text::Instructions, Of::XMP},
    {"XMPCredit", Text::Credit, Of::XMP},
    {"XMPSource", Text::Source, Of::XMP},
    {"IPTCLocationCombo", Text::Location, Of::XMP},
    {"IPTCCity", Text::City, Of::XMP},
    {"IPTCState", Text::StateOrProvince, Of::XMP},
    {"IPTCCountry", Text::Country, Of::XMP},
    {"IPTCCopyright", Text::Copyright, Of::XMP},
    {"IPTCUsageTerms", Text::UsageTerms, Of::XMP},
    {"IPTCJobID", Text::JobID, Of::XMP},
    {"IPTCPersons", Text::People, Of::XMP},
    {nullptr, Text::Contact, Of::XMP},
    {"IPTCByline", Text::Creator, Of::XMP},
    {"XMPBylineTitle", Text::CreatorJobTitle, Of::XMP},
    {"XMPContactAddress", Text::Address, Of::Contact},
    {"XMPContactCity", Text::City, Of::Contact},
    {"XMPContactPostal", Text::PostalCode, Of::Contact},
    {"XMPContactState", Text::StateOrProvince, Of::Contact},
    {"XMPContactCountry", Text::Country, Of::Contact},
    {"XMPContactPhone", Text::Phone, Of::Contact},
    {"XMPContactEmail", Text::Email, Of::Contact},
    {"XMPContactWebsite", Text::Website, Of::Contact},
    {nullptr, Text::Audio},
    {"ID3Title", Text::SongTitle},
    {"ID3Album", Text::Album},
    {"ID3Artist", Text::Artist},
    {"ID3Composer", Text::Composer},
    {"ID3Genre", Text::Genre},
    {"ID3BPM", Text::BeatsPerMinute},
    {nullptr, Text::Annotations},
};

void addHeading(QComboBox *menu, const QString &title)
{
    menu->insertSeparator(menu->count());
    menu->addItem(title);
    // A QComboBox uses a QStandardItemModel unless it is given another model, so the cast succeeds
    // for the menu created below. The last row is the heading just added; disabling it keeps
    // people from choosing it.
    QStandardItem *heading = qobject_cast<QStandardItemModel *>(menu->model())->item(menu->count() - 1);
    heading->setEnabled(false);
    QFont bold = menu->font();
    bold.setBold(true);
    heading->setFont(bold);
}

void fill(QComboBox *menu)
{
    menu->clear();
    menu->addItem(Text::None(), QString());
    menu->insertSeparator(1);
    for (const Entry &entry : entries) {
        if (entry.selector)
            menu->addItem(entry.text(), QString(entry.selector));
        else
            addHeading(menu, entry.text());
    }
    // Without a database, the list is empty and the last heading has nothing below it.
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QStringList fields = database ? database->annoationsFieldNames() : QStringList();
    // Numbers start at 1, so the first field is stored as CUST-1. The string holds the field's
    // position, not its name: a renamed field stays chosen, but if the fields change places, the
    // same string means another field.
    for (int number = 1; number <= fields.size(); ++number)
        menu->addItem(fields[number - 1], QString("CUST-%1").arg(number));
}
}

QComboBox *annotationMenu(const Pref<QString> &preference)
{
    auto *menu = new QComboBox;
    menu->setMaxVisibleItems(24);
    menu->setMinimumContentsLength(22);
    // findData returns -1 for an unknown string, which becomes row 0, "none". The preference keeps
    // its value: if it is CUST-5 and there are only three fields, the menu shows "none" until a
    // fifth field appears.
    const auto showChoice = [=] { menu->setCurrentIndex(qMax(0, menu->findData(preference.get()))); };
    fill(menu);
    showChoice();
    preference.observe(menu, showChoice);
    // `activated` is sent only when people choose an entry, so refilling the menu or showing a
    // choice never overwrites the preference.
    QObject::connect(menu, &QComboBox::activated, menu,
        [=](int index) { preference.set(menu->itemData(index).toString()); });
    // Refilling discards the current row, so the choice must be shown again afterwards. The lambda
    // holds its own copy of the preference object, as it outlives this call.
    Notifications::center().observe({Notify::AnnotationFieldsChanged, Notify::DatabaseLoaded}, menu, [=] {
        fill(menu);
        showChoice();
    });
    return menu;
}
