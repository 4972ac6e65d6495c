/*
 * Keeps one number, m_keyIndex, for what items are sorted by, and turns it together with
 * m_ascending into the result of sortDescriptors(). The number is -1 for unsorted, a position in
 * sortKeys from 0 to 53, or 54 and up for the annotation fields. It comes from the preferences or,
 * while an album is set, from the album, whose key is looked up by name. Clicks on the button and
 * in the menu both go through choose(), which stores the choice, updates the controls and then
 * calls m_changed. Annotation names depend on a loaded database, so notifications make the
 * controls read them again.
 */
#include "browser/navigation/sortcontrols.h"

#include "browser/navigation/navigation.texts.h"
#include "catalog/database/database.h"
#include "catalog/hooks/albums.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/menuchoice.h"
#include "controls/look/tintedicon.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/text/common.texts.h"

#include <QHBoxLayout>
#include <QMenu>

namespace {
// These are bits that are combined in SortKey::options, so each needs its own power of two.
// Reversed turns only the first descriptor around, not the name that ThenByName adds.
enum SortOption { ThenByName = 1, Literal = 2, Reversed = 4 };

struct SortKey {
    const char *getter; // null for the heading of the following keys
    TextID title;
    int options = 0;
};

// Preferences store positions in this table, so don't change its order.
constexpr SortKey sortKeys[] = {
    {"name", Text::Name},
    {"size", Text::Size},
    {"creationDate", Text::Created},
    {"modificationDate", Text::Modified},
    {"fullItemPath", Text::Path},
    {"filekind", Text::Kind, ThenByName},
    {"starRatingString", Text::Rating, ThenByName},
    {"comment", Text::Comment},
    {"label", Text::Label, ThenByName | Reversed},
    {"EXIFCrDate", Text::CaptureDate, ThenByName},
    {"EXIFCameraMaker", Text::CameraMaker, Literal},
    {"EXIFCameraModel", Text::CameraModel, Literal},
    {"EXIFLensName", Text::Lens, Literal},
    {"EXIFImageID", Text::ImageID, Literal},
    {"mediaDuration", Text::Duration, ThenByName},
    {"fileNameSuffix", Text::FileNameExtension, ThenByName | Literal},
    {nullptr, Text::XMP},
    {"IPTCKeywordsWithComma", Text::Keywords},
    {"IPTCCaption", Text::Caption},
    {"IPTCObjectName", Text::Title},
    {"IPTCCaptionWriter", Text::CaptionWriter},
    {"XMPHeadline", Text::Headline},
    {"XMPInstructions", Text::Instructions},
    {"XMPCredit", Text::Credit},
    {"XMPSource", Text::Source},
    {"IPTCLocation", Text::Location, ThenByName},
    {"IPTCCity", Text::City},
    {"IPTCState", Text::StateOrProvince},
    {"IPTCCountry", Text::Country},
    {"IPTCCopyright", Text::Copyright},
    {"IPTCUsageTerms", Text::UsageTerms},
    {"EXIFColorProfile", Text::ColorProfile, ThenByName},
    {"IPTCPersons", Text::People},
    {"IPTCJobID", Text::JobID},
    {"XMPDate", Text::DateCreated, ThenByName},
    {nullptr, Text::Contact},
    {"IPTCByline", Text::Creator},
    {"XMPBylineTitle", Text::CreatorJobTitle},
    {"XMPContactAddress", Text::Address},
    {"XMPContactCity", Text::ContactCity},
    {"XMPContactState", Text::ContactState},
    {"XMPContactPostal", Text::PostalCode},
    {"XMPContactPhone", Text::Phone},
    {"XMPContactCountry", Text::ContactCountry},
    {"XMPContactEmail", Text::Email},
    {"XMPContactWebsite", Text::Website},
    {nullptr, Text::Audio},
    {"ID3Title", Text::SongTitle},
    {"ID3Artist", Text::Artist, ThenByName},
    {"ID3Album", Text::Album, ThenByName},
    {"ID3Composer", Text::Composer},
    {"ID3Genre", Text::Genre, ThenByName},
    {"ID3BPM", Text::BeatsPerMinute},
    {nullptr, Text::Annotations},
};
// Headings count too, because they occupy positions. With 54 rows, the first annotation field has
// index 54 and the second 55, so another row in the table would shift the stored indexes of these
// fields.
constexpr int firstAnnotation = std::size(sortKeys);

const Pref<int> sortKeyIndex{"sortPopupidx", 0};
const Pref<bool> sortsAscending{"gSortDirection", true};

// Invalid indexes sort by name.
const SortKey &keyAt(int index)
{
    // A heading counts as invalid too: index 16 is in range but has no getter, so it becomes 0.
    const bool isKey = index >= 0 && index < firstAnnotation && sortKeys[index].getter;
    return sortKeys[isKey ? index : 0];
}
}

SortControls::SortControls(std::function<void()> changed, QWidget *parent)
    : QWidget(parent)
    , m_changed(std::move(changed))
    , m_direction(new KVColorButton("sort-up", {}, this))
    , m_popup(new VXPopupButton({}, Text::SortBy(), this))
{
    m_direction->setObjectName("navSortDirectionButton");
    m_direction->setIconSize({18, 18});
    m_popup->setObjectName("navSortPopupMenu");
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    row->addWidget(m_direction);
    row->addWidget(m_popup);
    connect(m_direction, &QToolButton::clicked, this, [this] { choose(m_keyIndex, !m_ascending); });
    connect(m_popup->menu(), &QMenu::aboutToShow, this, &SortControls::fillMenu);

    // The names can change without any effect on the order, for example when a field is added
    // after the chosen one. Comparing the descriptors avoids a needless sort then.
    const auto followNames = [this] {
        const SortDescriptors before = sortDescriptors();
        readAnnotationNames();
        if (sortDescriptors() != before)
            m_changed();
    };
    Notifications::center().observe(
        {Notify::AnnotationFieldsChanged, Notify::DatabaseLoaded}, this, followNames);
    Prefs::sortFoldersTogether.observe(this, m_changed);
    // Must come before readAnnotationNames(), which shows the choice. A stored index of 54 or more
    // has no name until the database has loaded, and sorts by name until then.
    takeStoredSort();
    readAnnotationNames();
}

void SortControls::takeStoredSort()
{
    if (m_album) {
        const Albums::Sort sort = ask<Albums>()->storedSort(*m_album);
        // An empty key is how an album says that it is unsorted. An unknown key gives 0, the name.
        m_keyIndex = sort.key.isEmpty() ? unsorted : getSortMenuIndexFromKey(sort.key);
        m_ascending = !sort.backwards;
        return;
    }
    // Without an album there is no unsorted state, so a negative number becomes 0.
    m_keyIndex = qMax(0, sortKeyIndex.get());
    m_ascending = sortsAscending.get();
}

// Looks through the table first, so a built-in key wins over an annotation field with the same
// name. Returns 0 if neither has the key.
int SortControls::getSortMenuIndexFromKey(const QString &key) const
{
    for (int index = 0; index < firstAnnotation; ++index) {
        if (sortKeys[index].getter && key == QLatin1String(sortKeys[index].getter))
            return index;
    }
    const qsizetype annotation = m_annotationNames.indexOf(key);
    return annotation < 0 ? 0 : firstAnnotation + int(annotation);
}

// Keeps the selected field when others are added or removed.
void SortControls::readAnnotationNames()
{
    // Has to be read before the list is replaced, because the index alone doesn't tell which field
    // was meant. It is null for built-in keys, for unsorted, and as long as no names were loaded.
    const QString chosen = annotationAt(m_keyIndex);
    VXCoreDatabase *database = VXCoreDatabase::instance();
    m_annotationNames =
        database && database->doneLoading() ? database->annoationsFieldNames() : QStringList();
    // The album has the key by name, so looking it up again finds its field in the new list, even
    // if the names were missing at the first attempt.
    if (m_album) {
        takeStoredSort();
    } else if (!chosen.isNull() && chosen != annotationAt(m_keyIndex)) {
        // If a field is inserted before the chosen one at 55, the choice moves to 56 and is stored
        // again. If the chosen field is gone, this gives 0 and the items are sorted by name.
        m_keyIndex = getSortMenuIndexFromKey(chosen);
        sortKeyIndex.set(m_keyIndex);
    }
    showChoice();
}

void SortControls::setAlbum(std::optional<quint32> album)
{
    if (album == m_album)
        return;
    // The album must be set first, since takeStoredSort() reads from it. Callers have to fetch the
    // new order themselves, as m_changed isn't called here.
    m_album = album;
    takeStoredSort();
    showChoice();
}

void SortControls::setRoomForDirection(bool hasRoom)
{
    m_hasRoomForDirection = hasRoom;
    showChoice();
}

QString SortControls::annotationAt(int keyIndex) const
{
    // value() returns a null string outside the list, so this is also the test for whether an
    // index means an annotation field. For example, 3 leads to position -51 and thus to null.
    return m_annotationNames.value(keyIndex - firstAnnotation);
}

QString SortControls::titleOf(int keyIndex) const
{
    const QString annotation = annotationAt(keyIndex);
    if (!annotation.isNull())
        return annotation;
    return keyIndex == unsorted ? Text::Unsorted() : keyAt(keyIndex).title();
}

SortDescriptors SortControls::sortDescriptors() const
{
    if (isUnsorted())
        return {};
    if (const QString annotation = annotationAt(m_keyIndex); !annotation.isNull())
        return withFoldersTogether({{annotation, m_ascending, SortDescriptor::Annotation}});
    const SortKey &key = keyAt(m_keyIndex);
    // For the label with m_ascending true, the comparison gives false, so labels are sorted
    // descending while equal ones still follow by ascending name.
    SortDescriptors order = {{key.getter, m_ascending != bool(key.options & Reversed),
        key.options & Literal ? SortDescriptor::LiteralValue : SortDescriptor::Value}};
    if (key.options & ThenByName)
        order.append({"name", m_ascending});
    return withFoldersTogether(order);
}

void SortControls::fillMenu()
{
    QMenu *top = m_popup->menu();
    // clear() removes the actions but leaves the submenus alive as children of the menu, so they
    // would pile up each time it opens.
    qDeleteAll(top->findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
    top->clear();
    if (m_album) {
        addEntry(top, unsorted);
        top->addSeparator();
    }
    // A single menu would be taller than the screen.
    QMenu *menu = top;
    for (int index = 0; index < firstAnnotation + m_annotationNames.size(); ++index) {
        if (index >= firstAnnotation || sortKeys[index].getter) {
            addEntry(menu, index);
            continue;
        }
        if (menu == top)
            top->addSeparator();
        // The following keys go into this submenu until the next heading. The keys before the
        // first heading stay at the top level.
        menu = top->addMenu(sortKeys[index].title());
    }
    // The last heading in the table is the one for annotations, so `menu` is that submenu here. It
    // is hidden if there are no fields.
    menu->menuAction()->setVisible(!menu->isEmpty());
}

void SortControls::addEntry(QMenu *menu, int keyIndex)
{
    addChoice(
        menu, titleOf(keyIndex), keyIndex == m_keyIndex, [this, keyIndex] { choose(keyIndex, m_ascending); });
}

void SortControls::choose(int keyIndex, bool ascending)
{
    // A call changes either the direction or the key: the button passes the current key, and the
    // menu passes the current direction. Unsorted isn't stored, because it exists only for albums.
    if (ascending != m_ascending)
        sortsAscending.set(ascending);
    else if (keyIndex != unsorted)
        sortKeyIndex.set(keyIndex);
    m_keyIndex = keyIndex;
    m_ascending = ascending;
    // Has to follow the assignments, because sortDescriptors() reads them.
    if (m_album)
        ask<Albums>()->storeSort(*m_album, {sortSelectorString(sortDescriptors()), !ascending});
    showChoice();
    m_changed();
}

void SortControls::showChoice()
{
    const QString title = titleOf(m_keyIndex);
    m_popup->setText(isUnsorted() ? title : Text::SortedBy(title));
    m_direction->setIcon(tintedIcon(m_ascending ? "sort-up" : "sort-down"));
    m_direction->setName(m_ascending ? Text::SortedAscending() : Text::SortedDescending());
    // An unsorted album has no direction to turn around, so the button is hidden even if there is
    // room.
    m_direction->setVisible(m_hasRoomForDirection && !isUnsorted());
}
