#include "core/desktop/docktile.h"

#include <QFile>

// Draws the program's dock tile with the given picture.
class CustomTilePlugIn : public QObject, public DockTilePlugIn {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "de.kestrovel.tavrolind.docktile/1")
    Q_INTERFACES(DockTilePlugIn)

public:
    void setDockTile(DockTile *tile) override
    {
        const QString picture = ":/docktile/NiceAppIcon.svg";
        if (!tile || !QFile::exists(picture))
            return;
        tile->setContentView(QIcon(picture));
        tile->display();
    }
};

#include "customtileplugin.moc"
