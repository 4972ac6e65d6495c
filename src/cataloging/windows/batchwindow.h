#pragma once

#include "controls/dialogs/toolwindow.h"

class QComboBox;
class QLineEdit;
class QSRFolderMenuController;

// While this window is open, every volume that the desktop mounts is catalogued with the choices in it.
class CBatchCatalogController : public ToolWindow {
public:
    static constexpr Keys keys = {"batchWindowFrame", "pBCWo"};

    CBatchCatalogController();

protected:
    void appWillTerminate() override;
    void databaseLoaded() override;
    void closeEvent(QCloseEvent *event) override;

private:
    QWidget *choices();
    void checkForVolumes(const QStringList &mounted, const QStringList &unmounted);
    void catalogWaitingVolumes();

    QSRFolderMenuController *const m_folder;
    QComboBox *const m_label;
    QLineEdit *const m_comment;
    QLineEdit *const m_location;
    QStringList m_waiting; // mount paths; they wait for dialogs to close and for the database
};
