#pragma once

#include "catalog/items/itemref.h"
#include "controls/settings/settingspane.h"
#include "core/base/results.h"
#include "mediatools/ingest/ingestsettings.h"

#include <QPointer>

class QCheckBox;
class QComboBox;

// What happens when the files have arrived: the controls that choose it, and the doing.
class IngestAfterwards : public QObject {
public:
    // The window asks for the catalogue, and is what may close.
    IngestAfterwards(IngestSettings &settings, QWidget &window);

    SettingGroup controls(); // once
    void setDestination(const QString &folder);
    void setCanEject(bool can);

    void showCatalog(); // the names of catalogues may have changed

    // Does what was chosen. The device goes, if it can, and the window closes only after a batch that is
    // complete.
    void run(const QString &lastFile, bool isComplete, const std::function<void()> &eject);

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
    quint32 m_catalogUpdated = 0; // whose update is awaited; 0: none
    QString m_lastFile; // of the batch, to be shown then
};
