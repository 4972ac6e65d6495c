#include "online/windows/places/placepanels.h"

#include "controls/commands/itemwindows.h"
#include "controls/dialogs/dialogparts.h"
#include "core/values/conversions.h"
#include "online/windows/places/places.texts.h"
#include "online/windows/positions/distancemap.h"
#include "search/query/findcodes.h"
#include "search/query/findquery.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QVBoxLayout>
#include <QtMath>

namespace {
// What the panels around a place have in common: where it is, the map with a distance, and the buttons.
class NearbyPanel : public QDialog {
public:
    NearbyPanel(const ExifPosition &place, TextID title, TextID accept)
        : QDialog(QApplication::activeWindow())
        , m_column(new QVBoxLayout(this))
        , m_distance(new DistanceMap(place))
    {
        setWindowTitle(title());
        m_column->setContentsMargins(20, 18, 20, 16);
        m_column->setSpacing(12);
        m_column->addWidget(new QLabel(
            convGPSLatitudeToString(place.latitude) + "  " + convGPSLongitudeToString(place.longitude)));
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
}

void placesOpenGPSSearchPanel(const ExifPosition &position)
{
    NearbyPanel panel(position, Text::FindNearTitle, Text::FindPhotos);
    if (panel.exec() != QDialog::Accepted)
        return;
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    findAddGPSParamToQuery(query, FindKind::Exif, FindExif::NearPosition, quint32(panel.metres()),
        qDegreesToRadians(position.latitude), qDegreesToRadians(position.longitude));
    ask<ItemWindows>()->runQuery(query);
}
