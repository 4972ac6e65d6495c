#include "controls/look/tintedicon.h"

#include "controls/look/appearance.h"

#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

static constexpr double disabledIconOpacity = 0.4;

namespace {
class TintedIconEngine final : public QIconEngine {
public:
    TintedIconEngine(const QString &name, const QByteArray &drawing, QIcon::Mode highlighted)
        : m_name(name)
        , m_drawing(drawing)
        , m_highlighted(highlighted)
    {
    }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State) override
    {
        QByteArray drawing = m_drawing;
        QSvgRenderer renderer(drawing.replace("currentColor", color(mode).name().toLatin1()));
        renderer.setAspectRatioMode(Qt::KeepAspectRatio);
        painter->save();
        if (mode == QIcon::Disabled)
            painter->setOpacity(disabledIconOpacity * painter->opacity());
        renderer.render(painter, rect);
        painter->restore();
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        return scaledPixmap(size, mode, state, 1);
    }

    // Returns the picture with its scale already set. Otherwise QIcon would make a copy to set it, and a PDF
    // file would contain every copy.
    QPixmap scaledPixmap(const QSize &askedFor, QIcon::Mode mode, QIcon::State state, qreal scale) override
    {
        // Before Qt 6.8, QIcon has already multiplied the size by the scale.
        const QSize size = QT_VERSION < QT_VERSION_CHECK(6, 8, 0) ? askedFor : askedFor * scale;
        const QString key = QString("icon %1 %2 %3x%4 %5 %6")
                                .arg(color(mode).name(), QString::number(mode))
                                .arg(size.width())
                                .arg(size.height())
                                .arg(scale)
                                .arg(m_name);
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap))
            return pixmap;
        pixmap = QPixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
        painter.end();
        pixmap.setDevicePixelRatio(scale);
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

    QIconEngine *clone() const override { return new TintedIconEngine(*this); }

private:
    QColor color(QIcon::Mode mode) const
    {
        return mode == QIcon::Selected || mode == m_highlighted ? m_appearance.selectedTextColor()
                                                                : m_appearance.iconColor();
    }

    // Created now, because the first call changes the style, which must not happen while the style paints.
    const KVAppearance &m_appearance = KVAppearance::singleton();
    QString m_name;
    QByteArray m_drawing;
    QIcon::Mode m_highlighted;
};

QIcon makeIcon(const QString &name, QIcon::Mode highlighted)
{
    QFile file(":/icons/" + name + ".svg");
    return file.open(QFile::ReadOnly) ? QIcon(new TintedIconEngine(name, file.readAll(), highlighted))
                                      : QIcon();
}
}

QIcon tintedIcon(const QString &name)
{
    return makeIcon(name, QIcon::Selected);
}

// In a menu, QIcon::Active is for the highlighted entry. For a button, it means that the pointer is over it.
QIcon tintedMenuIcon(const QString &name)
{
    return makeIcon(name, QIcon::Active);
}
