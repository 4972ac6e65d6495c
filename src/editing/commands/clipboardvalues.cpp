#include "editing/commands/clipboardvalues.h"

#include "catalog/records/geotagtext.h"
#include "core/text/stringutils.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>

void ClipboardValues::copy(const QString &type, const QString &value, const QString &asText)
{
    auto *data = new QMimeData;
    data->setData(type, value.toUtf8());
    data->setText(asText);
    QApplication::clipboard()->setMimeData(data);
}

bool ClipboardValues::has(const QString &type)
{
    const QMimeData *data = QApplication::clipboard()->mimeData();
    return data && data->hasFormat(type);
}

QString ClipboardValues::value(const QString &type)
{
    return has(type) ? QString::fromUtf8(QApplication::clipboard()->mimeData()->data(type)) : QString();
}

std::optional<ExifPosition> ClipboardValues::geotag()
{
    if (const auto geotag = GeotagText::read(value(Geotag)); geotag && geotag->hasPosition())
        return geotag->position;
    const QString text = QApplication::clipboard()->text();
    if (!isGPSGeotagString(text))
        return {};
    return ExifPosition{.latitude = getGPSLatitude(text), .longitude = getGPSLongitude(text)};
}
