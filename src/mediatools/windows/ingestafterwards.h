#pragma once

#include "catalog/items/itemref.h"
#include "controls/settings/settingspane.h"
#include "core/base/results.h"
#include "core/feedback/waitingpeople.h"
#include "mediatools/ingest/ingestsettings.h"

#include <QPointer>

class QCheckBox;
class QComboBox;

// The controls for what happens after an import, and the code that does it.
class IngestAfterwards : public QObject {
public:
    // `window` is the parent for the catalog chooser, and is closed afterwards if people want that.
    IngestAfterwards(IngestSettings &settings, QWidget &window);

    SettingGroup controls(); // call this only once
    void setDestination(const QString &folder);
    void setCanEject(bool can);

    void showCatalog(); // updates the name, which may have changed

    // Does what people have chosen. Ejects the device and closes the window only if the import is complete.
    // `people` have started the import.
    void run(const QString &lastFile, bool isComplete, const WaitingPeople &people,
        const std::function<void()> &eject);

private:
    void choose(AfterIngest what);
    void chooseCatalog();
    void updateCatalog(const QString &lastFile);
    void catalogWasUpdated(Result result);

    IngestSettings &m_settings;
    QWidget &m_window;
    QComboBox *const m_catalogs;
    QPushButton *const m_chooseCatalog;
    QCheckBox *const m_showsInCatalog;
    QCheckBox *const m_ejects;
    QString m_destination;
    quint32 m_catalogUpdated = 0; // the catalog whose update must finish first; 0 for none
    QString m_lastFile; // shown after the catalog update
    WaitingPeople m_people;
};
