#pragma once

#include "controls/dialogs/toolwindow.h"

class QComboBox;
class QLineEdit;
class QSRFolderMenuController;

// While this window is open, every volume that is mounted gets cataloged with the options in the window.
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
    QStringList m_waiting; // mount paths waiting until dialogs are closed and the database is loaded
};
