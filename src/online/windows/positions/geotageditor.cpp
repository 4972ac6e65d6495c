/*
 * A dialog edits latitude, longitude, altitude and direction as text beside a map with a pin and a
 * wedge. Typing, dropping the pin, turning the wedge and double-clicking the map all end in
 * fieldsChanged(), which checks the numbers, switches the Write button and redraws the pin. The
 * text fields hold the state: the map is drawn from them, and change() compares them with the
 * values they started with. editGeoTagForItems() runs the dialog for the items that take a
 * position and applies the resulting GeotagChange to them.
 */
#include "online/windows/positions/geotageditor.h"

#include "catalog/changes/leftoutmedia.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/placewriting.h"
#include "controls/look/itemicons.h"
#include "controls/maps/mapprefs.h"
#include "controls/widgets/elidedlabel.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"
#include "online/windows/positions/positions.texts.h"

#include <QApplication>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

static constexpr int decimalsOfDegrees = 6; // precise to about 10 cm

// An altitude or direction without a place is written just to items that already have a position.
// In that case keepsPlace says that the latitude and longitude of the default ExifPosition aren't
// meant as a place. With altitude 120 alone, an item without a position gets an empty change.
ItemChange GeotagChange::changeFor(const VextalItem &item) const
{
    ItemChange change;
    if (place || ((altitude || direction) && item.hasGeotag())) {
        change.position = place.value_or(ExifPosition());
        change.position->altitude = altitude.value_or(0);
        change.position->azimuth = direction.value_or(0);
        change.keepsPlace = !place;
    }
    return change;
}

std::optional<double> QSRGeoTagEditor::Field::number() const
{
    const QString text = withPlainDigits(edit->text()).trimmed().replace(',', '.');
    bool isNumber = true;
    const double value = text.isEmpty() ? 0 : text.toDouble(&isNumber);
    return isNumber && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// Drops trailing zeros and then the point: 12.500000 becomes 12.5, and 8.000000 becomes 8. The
// test for a point protects whole numbers, so 10 without decimals stays 10. Zero gives an empty
// field. setText() doesn't emit textEdited, so callers have to call fieldsChanged() themselves.
void QSRGeoTagEditor::Field::show(double value, int decimals) const
{
    QString text = QString::number(value, 'f', decimals);
    while (text.contains('.') && (text.endsWith('0') || text.endsWith('.')))
        text.chop(1);
    edit->setText(value == 0 ? QString() : text);
}

QSRGeoTagEditor::QSRGeoTagEditor(const ItemList &items)
    : QDialog(QApplication::activeWindow())
    , m_advice(new QLabel)
    , m_map(new TavMapView)
{
    // The list must not be empty, because its first item supplies the picture, the name and the
    // starting values.
    const VextalItem &first = *items.first();
    const ExifPosition position = first.geotag().value_or(ExifPosition());
    setWindowTitle(Text::GeotagEditorTitle());

    QFormLayout *form = windowForm();
    m_latitude = addField(form, Text::LatitudeInDegrees(), position.latitude, decimalsOfDegrees);
    m_longitude = addField(form, Text::LongitudeInDegrees(), position.longitude, decimalsOfDegrees);
    m_altitude = addField(form, Text::AltitudeInMetres(), position.altitude, 1);
    m_direction = addField(form, Text::DirectionInDegrees(), position.azimuth, 1);
    m_advice->setWordWrap(true);
    constexpr int pictureSide = 240;
    auto *picture = new QLabel;
    picture->setPixmap(iconOfSize(first).pixmap(pictureSide));
    auto *left = new QVBoxLayout;
    left->setSpacing(betweenControls);
    left->addWidget(picture);
    left->addLayout(form);
    left->addWidget(m_advice, 1, Qt::AlignTop);

    m_map->setMinimumSize(420, 320);
    // The number of the pin isn't needed, as showOnMap() sets one pin at most.
    m_map->pinDropped = [this](int, const MapPosition &place) {
        movePin(place);
        return true;
    };
    m_map->wedgeTurned = [this](double degrees) {
        m_direction.show(degrees, 0);
        fieldsChanged();
    };
    m_map->startGeotaggingWithDelegate(this);
    // Wait, because an unfinished number would move the map somewhere else.
    constexpr std::chrono::milliseconds untilFollowing(500);
    // Each start() begins the wait anew, so the map follows half a second after the last change,
    // not after the first.
    m_following.setSingleShot(true);
    m_following.setInterval(untilFollowing);
    m_following.callOnTimeout(this, [this] { bringPinIntoSight(); });
    auto *middle = new QHBoxLayout;
    middle->setSpacing(betweenColumns);
    middle->addLayout(left);
    middle->addWidget(m_map, 1);

    QVBoxLayout *column = windowColumn(this);
    column->addWidget(boldName(first.name()));
    column->addWidget(
        new QLabel(items.size() == 1 ? Text::GeotagEditorNote()
                                     : Text::GeotagEditorNoteForSeveral(quint64(items.size()))));
    column->addLayout(middle, 1);
    auto *buttons = new QDialogButtonBox;
    m_write = addAcceptAndCancel(buttons, *this, Text::Write());
    column->addWidget(buttons);
    constexpr unsigned quarter = 12, region = 7; // the built-in map has no streets, so show a larger area
    const unsigned level = Prefs::mapTileAddress.get().isEmpty() ? region : quarter;
    if (first.hasGeotag())
        m_map->setCenterCoordinate({position.latitude, position.longitude}, level, false);
    // Sets the advice, the Write button and the pin for the starting values. It uses m_write and
    // all four fields, so it has to come after they are created.
    fieldsChanged();
}

QSRGeoTagEditor::Field QSRGeoTagEditor::addField(
    QFormLayout *form, const QString &title, double value, int decimals)
{
    Field field{new QLineEdit};
    field.show(value, decimals);
    // Read the number back from the rounded text instead of keeping the value. A latitude of
    // 52.12345678 is shown as 52.123457, and a comparison with the exact value would report a
    // change that nobody made.
    field.before = field.number().value_or(0);
    field.edit->setFixedWidth(fontMetrics().averageCharWidth() * 18);
    form->addRow(Text::WithColon(title), field.edit);
    // textEdited reports typing but not setText(). Otherwise movePin() would trigger a check
    // halfway, with the new latitude and the old longitude.
    connect(field.edit, &QLineEdit::textEdited, this, [this] { fieldsChanged(); });
    return field;
}

// Latitude 0 together with longitude 0 counts as no position. A 0 in one of them is fine: 0 and
// 9.5 is a place on the equator.
bool QSRGeoTagEditor::hasPlace() const
{
    return m_latitude.number().value_or(0) != 0 || m_longitude.number().value_or(0) != 0;
}

QString QSRGeoTagEditor::objection() const
{
    // Text that isn't a number fails here too, so people get the message about that field. An
    // empty field counts as 0 and passes.
    const auto isWithin = [](const Field &field, double least, double most) {
        const std::optional<double> number = field.number();
        return number && *number >= least && *number <= most;
    };
    constexpr double highest = 65'535; // the highest value that catalogs can store
    if (!isWithin(m_latitude, -90, 90))
        return Text::LatitudeOutOfRange();
    if (!isWithin(m_longitude, -180, 180))
        return Text::LongitudeOutOfRange();
    if (!isWithin(m_altitude, -highest, highest))
        return Text::AltitudeOutOfRange();
    if (!isWithin(m_direction, 0, 360))
        return Text::DirectionOutOfRange();
    return hasPlace() ? QString() : Text::NoPositionYet();
}

// Stored directions use 0 for "none", so north becomes 360.
double QSRGeoTagEditor::direction() const
{
    constexpr double north = 360;
    const double degrees = m_direction.number().value_or(0);
    // number() gives 0 for an empty field and for a typed 0, so the text has to tell them apart:
    // empty stays 0, a typed 0 becomes 360.
    return degrees == 0 && !m_direction.edit->text().trimmed().isEmpty() ? north : degrees;
}

void QSRGeoTagEditor::fieldsChanged()
{
    const QString trouble = objection();
    // change() leaves out an emptied altitude or direction, so the files keep their old values.
    // People are told so, unless an objection is more urgent.
    const bool hasEmptied = (m_altitude.isChanged() && m_altitude.number() == 0)
        || (direction() != m_direction.before && direction() == 0);
    m_advice->setText(trouble.isNull() && hasEmptied ? Text::EmptyFieldsStay() : trouble);
    m_write->setEnabled(trouble.isNull());
    showOnMap();
}

void QSRGeoTagEditor::mapViewWasDoubleClicked(TavMapView &, const MapPosition &place)
{
    movePin(place);
}

void QSRGeoTagEditor::movePin(const MapPosition &place)
{
    m_latitude.show(place.latitude, decimalsOfDegrees);
    m_longitude.show(place.longitude, decimalsOfDegrees);
    fieldsChanged();
}

void QSRGeoTagEditor::showOnMap()
{
    const MapPosition place{m_latitude.number().value_or(0), m_longitude.number().value_or(0)};
    // Take the pin and the wedge away while the values can't be written, rather than show them at
    // a place that a half-typed number happens to give.
    const bool isShown = hasPlace() && objection().isNull();
    m_map->setPins(isShown ? QList<MapPin>{{.position = place, .isMovable = true}} : QList<MapPin>());
    m_map->setWedge(place, isShown ? direction() : 0);
    m_following.start();
}

// Moves the map just if the pin is outside the visible part, and keeps the zoom level. A pin that
// was dropped in sight therefore doesn't make the map jump.
void QSRGeoTagEditor::bringPinIntoSight()
{
    const QList<MapPin> &pins = m_map->pins();
    if (!pins.isEmpty() && !m_map->rect().contains(m_map->pointOf(pins[0].position).toPoint()))
        m_map->setCenterCoordinate(pins[0].position, m_map->zoomLevelToKeep(), true);
}

// Call this only while objection() is null, because both coordinates are dereferenced. They go
// together: if people change just the longitude, all items also get the latitude in the field. A
// direction of 360 that is retyped as 0 counts as unchanged, since direction() gives 360 for both.
GeotagChange QSRGeoTagEditor::change() const
{
    GeotagChange change;
    if (m_latitude.isChanged() || m_longitude.isChanged())
        change.place = {.latitude = *m_latitude.number(), .longitude = *m_longitude.number()};
    if (m_altitude.isChanged() && m_altitude.number() != 0)
        change.altitude = m_altitude.number();
    if (direction() != m_direction.before && direction() != 0)
        change.direction = direction();
    return change;
}

void editGeoTagForItems(const ItemList &items)
{
    const ItemList takers = thoseThat(takesGeotag, items);
    if (takers.isEmpty())
        return;
    QSRGeoTagEditor editor(takers);
    if (!askAbout(takers, editor) || editor.change().isEmpty())
        return;
    // Looks at the whole selection, not at the takers, to find what was left out. People hear
    // about it after the write, and not if they cancel or change nothing.
    const LeftOutMedia others(takesGeotag, items, LeftOutMedia::pictures);
    changeItems(takers, {Text::WritingPositions, Text::ToWriteGeotag},
        [change = editor.change()](const VextalItem &item) { return change.changeFor(item); });
    others.tell();
}
