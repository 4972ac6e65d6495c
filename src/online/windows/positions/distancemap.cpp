/*
 * Keeps a number field, a slider and a circle on the map at the same distance. The field's text is
 * the real value, which metres() reads; the slider follows it as far as its range allows. Moving
 * the slider goes through setMetres, typing has its own handler, and both end in showDistance,
 * which draws the circle.
 */
#include "online/windows/positions/distancemap.h"

#include "controls/fields/numbervalidators.h"
#include "controls/maps/mapview.h"
#include "online/windows/positions/positions.texts.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QSlider>

static constexpr int usualMetres = 500, farthestBySlider = 10'000;

DistanceMap::DistanceMap(const ExifPosition &place)
    : m_place(place)
    , m_map(new TavMapView)
    , m_field(new QLineEdit)
    , m_slider(new QSlider(Qt::Horizontal))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_map, 1);
    m_map->setMinimumSize(360, 240);
    m_map->setPins({{.position = {place.latitude, place.longitude}}});
    auto *row = new QHBoxLayout;
    auto *title = new QLabel(Text::DistanceInMetres.withColon());
    title->setBuddy(m_field);
    m_field->setValidator(new VXNumberFormatter(m_field));
    m_field->setMaximumWidth(fontMetrics().averageCharWidth() * 12);
    m_slider->setRange(0, farthestBySlider);
    m_slider->setAccessibleName(Text::DistanceInMetres());
    row->addWidget(title);
    row->addWidget(m_field);
    row->addWidget(m_slider, 1);
    layout->addLayout(row);
    connect(m_slider, &QSlider::valueChanged, this, &DistanceMap::setMetres);
    // textEdited is emitted for typing but not for setText, so setMetres doesn't lead back here.
    connect(m_field, &QLineEdit::textEdited, this, [this] {
        // Typing 25000 moves the slider to its end at 10000. If it weren't blocked, it would send
        // 10000 to setMetres, which would overwrite the typed number.
        const QSignalBlocker quiet(m_slider); // the slider has fewer steps than people can type
        m_slider->setValue(metres());
        showDistance();
    });
    setMetres(usualMetres);
}

int DistanceMap::metres() const
{
    return VXNumberFormatter::intOf(m_field->text());
}

void DistanceMap::setMetres(int metres)
{
    m_field->setText(QString::number(metres));
    const QSignalBlocker quiet(m_slider);
    m_slider->setValue(metres);
    showDistance();
}

void DistanceMap::resizeEvent(QResizeEvent *)
{
    showDistance();
}

void DistanceMap::setTakesDistance(bool takesIt)
{
    m_field->setEnabled(takesIt);
    m_slider->setEnabled(takesIt);
    showDistance();
}

void DistanceMap::showDistance()
{
    const MapPosition place{m_place.latitude, m_place.longitude};
    m_map->setCircle(place, metres());
    m_map->showCircle();
    // Comes last, so that showCircle still works with the full distance. isEnabledTo ignores
    // whether this widget or its window is disabled, so only setTakesDistance removes the circle.
    if (!m_slider->isEnabledTo(this))
        m_map->setCircle(place, 0);
}
