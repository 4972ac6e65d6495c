/*
 * Asks for a distance around a place on a map, then searches for the photos within it or gives
 * them the place's names. Both panels share a base with the position, the map and the buttons; the
 * naming panel adds the names and a zoom slider. The panels run modally, so the functions read the
 * distance after exec() returns, while the panel still exists.
 */
#include "online/windows/places/placepanels.h"

#include "controls/commands/itemwindows.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/maps/mapview.h"
#include "core/text/common.texts.h"
#include "core/values/conversions.h"
#include "online/windows/places/places.texts.h"
#include "online/windows/positions/distancemap.h"
#include "online/windows/positions/photosnearby.h"
#include "search/query/findcodes.h"
#include "search/query/findquery.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QSlider>
#include <QVBoxLayout>
#include <QtMath>

namespace {
// The common base of panels for the area around a place, with a map, a distance and buttons.
class NearbyPanel : public QDialog {
public:
    NearbyPanel(const ExifPosition &place, TextID title, TextID accept)
        : QDialog(QApplication::activeWindow())
        , m_column(windowColumn(this))
        , m_distance(new DistanceMap(place))
    {
        setWindowTitle(title());
        m_column->addWidget(new QLabel(
            convGPSLatitudeToString(place.latitude) + "  " + convGPSLongitudeToString(place.longitude)));
        // The stretch gives the map the extra height when the panel grows.
        m_column->addWidget(m_distance, 1);
        auto *buttons = new QDialogButtonBox;
        addAcceptAndCancel(buttons, *this, accept());
        m_column->addWidget(buttons);
        resize(560, 480);
    }

    int metres() const { return m_distance->metres(); }

protected:
    QVBoxLayout *m_column;
    DistanceMap *m_distance;
};

class NamingPanel : public NearbyPanel {
public:
    explicit NamingPanel(const TavOnePlace &place)
        : NearbyPanel(place.asText().position, Text::NameNearTitle, Text::Continue)
        , m_zoom(new QSlider(Qt::Horizontal))
    {
        QStringList names;
        for (const PlaceText &text : placeTexts)
            names << onOneLine(place.*text.name);
        // Without empty names, the commas have no gaps: a place with just a city and a country
        // reads "Bern, Switzerland".
        names.removeAll(QString());
        auto *named = new QLabel(names.join(", "));
        named->setTextFormat(Qt::PlainText);
        named->setWordWrap(true);
        // Goes above the position, which the base has already added.
        m_column->insertWidget(0, named);

        constexpr int farthest = 1, nearest = 18;
        m_zoom->setRange(farthest, nearest);
        auto *title = new QLabel(Text::MapZoom.withColon());
        title->setBuddy(m_zoom);
        auto *row = new QHBoxLayout;
        row->addWidget(title);
        row->addWidget(m_zoom, 1);
        m_column->insertLayout(m_column->indexOf(m_distance) + 1, row);
        TavMapView &map = m_distance->map();
        // Keeps the center, so the slider changes just the zoom.
        connect(m_zoom, &QSlider::valueChanged, this,
            [&map](int level) { map.setCenterCoordinate(map.centerCoordinate(), unsigned(level), false); });
        connect(&map, &TavMapView::regionChanged, this, [this, &map] {
            // Without this, setValue() would send the level back to the map in the middle of the
            // map's own change.
            const QSignalBlocker isShownAlready(m_zoom);
            m_zoom->setValue(int(map.zoomLevelToKeep()));
        });
    }

private:
    QSlider *m_zoom;
};
}

void placesOpenGPSSearchPanel(const ExifPosition &position)
{
    NearbyPanel panel(position, Text::FindNearTitle, Text::FindPhotos);
    if (panel.exec() != QDialog::Accepted)
        return;
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    // The position is passed in radians: 45 degrees become about 0.785.
    findAddGPSParamToQuery(query, FindKind::Exif, FindExif::NearPosition, quint32(panel.metres()),
        qDegreesToRadians(position.latitude), qDegreesToRadians(position.longitude));
    ask<ItemWindows>()->runQuery(query);
}

void nameNearbyPhotos(const TavOnePlace &place)
{
    NamingPanel panel(place);
    // A distance of 0 names nothing, even if people accept the panel.
    if (panel.exec() == QDialog::Accepted && panel.metres() > 0)
        namePlaceOfPhotosNearby(place.asText(), quint32(panel.metres()));
}

QString onOneLine(const QString &name)
{
    constexpr qsizetype mostLetters = 60;
    // Turns line breaks into spaces, so they can't split a menu entry. After that, a line of 60
    // letters stays as it is, and one of 61 becomes 60 letters and three dots.
    const QString line = name.simplified();
    return line.size() > mostLetters ? line.left(mostLetters) + "..." : line;
}
