/*
 * Looks up the address of a photo's position, lets people edit the names, and writes them to the
 * photo and, if wanted, to photos nearby. The constructor builds the dialog and asks the question
 * last; showAddress() fills the fields when the answer comes. The Write button follows the fields,
 * and accept() writes their texts to the item. The photos nearby are named after the dialog has
 * closed, from the same fields through place(), so the finder must outlive exec().
 */
#include "online/windows/positions/placefinder.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/asseen.h"
#include "catalog/items/storedcatalogs.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/catalogchoice.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/placefields.h"
#include "controls/look/itemicons.h"
#include "core/text/common.texts.h"
#include "online/places/placesengine.h"
#include "online/windows/positions/distancemap.h"
#include "online/windows/positions/photosnearby.h"
#include "online/windows/positions/positions.texts.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

// The chosen catalogs live in this preference, not in the dialog. The count on display and the
// search nearby both load them from here.
static const Pref<QStringList> catalogsForPlaces{"selCatsAddLoc"};

namespace {
// Compared with the current index of `m_where`, so the order must be that in which addNearby()
// adds the entries.
enum Where { InCatalogOfItem, InSelectedCatalogs };
}

// The position is copied once, so the lookup, the distance map and the search nearby agree even if
// the item changes while the dialog is open. The widgets get their parent later, from the layouts.
QSRPlaceFinder::QSRPlaceFinder(const ItemRef &item)
    : QDialog(QApplication::activeWindow())
    , m_item(item)
    , m_position(item->geotag().value_or(ExifPosition()))
    , m_seen(asSeen({item}))
    , m_pointOfInterest(new QLabel)
    , m_status(new QLabel(Text::LookingUpPlace()))
    , m_joinsPlaces(new QCheckBox(Text::AddToPlaces()))
    , m_includesNearby(new QCheckBox(Text::AlsoNamePhotosNearby()))
    , m_distance(new DistanceMap(m_position))
    , m_where(new QComboBox)
    , m_choose(new QPushButton(Text::ChooseCatalogsForPlace()))
{
    setWindowTitle(Text::PlaceFinderTitle());
    auto *left = new QVBoxLayout;
    left->setSpacing(betweenControls);
    QFormLayout *form = windowForm();
    addNames(form);
    left->addLayout(form);
    m_status->setWordWrap(true);
    left->addWidget(m_status);
    left->addWidget(m_joinsPlaces);
    addNearby(left);
    left->addStretch(1);
    auto *middle = new QHBoxLayout;
    middle->setSpacing(betweenColumns);
    middle->addLayout(left);
    middle->addWidget(m_distance, 1);

    QVBoxLayout *column = windowColumn(this);
    column->addLayout(dialogHeading(iconOfSize(*item), item->name(), item->GPSValueString()));
    column->addLayout(middle, 1);
    auto *buttons = new QDialogButtonBox;
    m_write = addAcceptAndCancel(buttons, *this, Text::Write());
    // Off until a field holds some text; the handler in addNames() turns it on.
    m_write->setEnabled(false);
    column->addWidget(buttons);
    // Comes last, because showAddress() uses the fields and `m_write`, which have to exist by
    // then.
    m_question.findAddress(
        m_position, [this](const PlaceAnswer<PlaceAddress> &answer) { showAddress(answer); });
}

void QSRPlaceFinder::addNames(QFormLayout *form)
{
    for (const auto &[title, name, code] : placeFields) {
        auto *field = new QLineEdit;
        field->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
        form->addRow(Text::WithColon(title()), field);
        // Pairs a field with the member of GeotagText that it edits. showAddress() and place()
        // copy texts through this pointer, so they needn't know the fields by name.
        m_names.append({name, field});
        connect(field, &QLineEdit::textChanged, this, [this] {
            // Checks all fields after a change to any of them, so clearing the last text turns
            // Write off again. Blanks count as empty.
            m_write->setEnabled(std::ranges::any_of(
                m_names, [](const Name &name) { return !name.field->text().trimmed().isEmpty(); }));
        });
    }
    auto *note = new QLabel(Text::EmptyFieldsStay());
    note->setEnabled(false);
    form->addRow(QString(), note);
    // The text comes from a service, so anything in it that looks like markup is shown as it is.
    m_pointOfInterest->setTextFormat(Qt::PlainText);
    m_pointOfInterest->setWordWrap(true);
    form->addRow(Text::PointOfInterest.withColon(), m_pointOfInterest);
}

void QSRPlaceFinder::addNearby(QVBoxLayout *column)
{
    m_where->addItem(Text::TheCatalog(m_item->catalogName()));
    // Has no title yet, because showCatalogs() sets it together with the current count.
    m_where->addItem(QString());
    // The box has no label of its own, so screen readers get the text of the check box.
    m_where->setAccessibleName(m_includesNearby->text());
    auto *where = new QHBoxLayout;
    where->addWidget(m_where, 1);
    where->addWidget(m_choose);
    m_choose->setAutoDefault(false); // so that Return clicks Write
    column->addWidget(m_includesNearby);
    column->addLayout(where);
    connect(m_includesNearby, &QCheckBox::toggled, this, [this] { showCatalogs(); });
    connect(m_where, &QComboBox::currentIndexChanged, this, [this] { showCatalogs(); });
    connect(m_choose, &QPushButton::clicked, this, [this] { chooseCatalogs(); });
    // None of the signals has fired yet, so this sets the first state of the controls.
    showCatalogs();
}

void QSRPlaceFinder::showCatalogs()
{
    const bool isWanted = m_includesNearby->isChecked();
    m_distance->setTakesDistance(isWanted);
    m_where->setEnabled(isWanted);
    // Setting the text leaves the current index alone, so this doesn't call showCatalogs() again
    // through currentIndexChanged.
    m_where->setItemText(InSelectedCatalogs,
        Text::SelectedCatalogsCount(int(loadCatalogListFromKey(catalogsForPlaces).size())));
    m_choose->setEnabled(isWanted && m_where->currentIndex() == InSelectedCatalogs);
}

void QSRPlaceFinder::chooseCatalogs()
{
    const std::optional<ItemList> chosen = ask<CatalogSelector>()->displayCatSelection(
        this, {.selected = loadCatalogListFromKey(catalogsForPlaces)});
    // If people cancel, the saved choice stays as it was.
    if (!chosen)
        return;
    saveCatalogList(*chosen, catalogsForPlaces);
    showCatalogs();
}

void QSRPlaceFinder::showAddress(const PlaceAnswer<PlaceAddress> &answer)
{
    const PlaceAddress &found = answer.found;
    for (const Name &name : std::as_const(m_names)) {
        // Typing sets isModified() and setText() resets it. Names that were looked up can
        // therefore be replaced by another answer, but typed ones can't.
        if (const QString text = found.names.*name.name; !text.isEmpty() && !name.field->isModified())
            name.field->setText(text);
    }
    m_pointOfInterest->setText(found.pointOfInterest);
    // Read after the loop, because setText() has updated the button by then. It also counts as
    // found if people have typed a name themselves. Trouble takes precedence in the status below.
    const bool isFound = !found.pointOfInterest.isEmpty() || m_write->isEnabled();
    m_status->setText(!answer.trouble.isEmpty() ? answer.trouble
            : isFound                           ? Text::CreditForPlaceNames()
                                                : Text::PlaceHasNoName());
}

GeotagText QSRPlaceFinder::place() const
{
    GeotagText place{.position = m_position};
    for (const Name &name : m_names)
        place.*name.name = name.field->text().trimmed();
    return place;
}

void QSRPlaceFinder::accept()
{
    constexpr int leastMetres = 10;
    // Has to be asked before cancel(). Otherwise, the status would go on saying that the place is
    // being looked up.
    if (m_question.isWaiting())
        m_status->clear();
    // Keeps a late answer from filling fields after people have confirmed them.
    m_question.cancel();
    // A distance of 3 m becomes 10 m. It's stored in the map widget, because namePhotosNearby()
    // reads it from there later.
    m_distance->setMetres(std::max(leastMetres, m_distance->metres()));
    // Stops before writing if what people saw of the item no longer holds. The dialog stays open.
    if (!m_seen.stillHold())
        return;
    const bool isWritten =
        changeItems({m_item}, {Text::WritingPlaces, Text::ToWritePlace}, [this](const VextalItem &) {
            ItemChange change;
            for (const auto &[title, name, code] : placeFields) {
                // Empty fields aren't put into the change, so the item keeps the texts it has
                // there.
                if (const QString text = place().*name; !text.isEmpty())
                    change.texts.insert(code, text);
            }
            return change;
        });
    if (!isWritten)
        return;
    // Must follow the writing, because the names are taken from the item and not from the fields.
    if (m_joinsPlaces->isChecked())
        TavPlacesEngine::singleton().addLocationFromVextalItemNoDuplicate(*m_item);
    QDialog::accept();
}

void QSRPlaceFinder::namePhotosNearby() const
{
    if (!m_includesNearby->isChecked())
        return;
    std::vector<quint32> catalogs = {m_item->catalogID()};
    if (m_where->currentIndex() == InSelectedCatalogs) {
        // The item's own catalog is searched only if it's among the selected ones. An empty
        // selection still passes a list, because passing none would mean all catalogs.
        catalogs.clear();
        for (const ItemRef &catalog : loadCatalogListFromKey(catalogsForPlaces))
            catalogs.push_back(catalog->catalogID());
    }
    // The item itself is excluded, since accept() has written its names.
    namePlaceOfPhotosNearby(place(), quint32(m_distance->metres()), catalogs, m_item);
}

void showPlaceFinderForItem(const ItemRef &item)
{
    if (!item->hasGeotag())
        return;
    // The finder lives until the end of this function, so its fields and check boxes can still be
    // read after exec() has returned.
    QSRPlaceFinder finder(item);
    if (finder.exec() == QDialog::Accepted)
        finder.namePhotosNearby();
}
