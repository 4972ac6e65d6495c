/*
 * Declares the Dropbox window, which adds an account page and a link page to the pages of its
 * base.
 */
#pragma once

#include "online/windows/clouds/cloudwindow.h"

class QLineEdit;
class QPushButton;

// The window where people connect to their Dropbox, catalog it, and see the results.
class VXDropboxCataloger : public CloudWindow {
public:
    static constexpr Keys keys = {"dropboxFrame"};

    VXDropboxCataloger();

    void showLink(const QString &fileName, const QString &link);

protected:
    void showEvent(QShowEvent *event) override;
    // Another database may have no catalog of this account, which changes the button's text.
    void databaseLoaded() override { updateLinkStatus(); }

private:
    QWidget *accountPage();
    QWidget *linkPage();
    void loadAccountName();
    void updateLinkStatus();
    void linkUnlinkAction();
    void statusHasChanged(const QString &failure);

    QLabel *const m_status;
    QLabel *const m_explanation;
    QLineEdit *const m_appKey;
    // Null until accountPage() creates both buttons in the constructor.
    QPushButton *m_linkUnlink = nullptr;
    QPushButton *m_firstAction = nullptr;
    QLabel *const m_linkExplanation;
    QLineEdit *const m_url;
    QWidget *const m_linkPage;
    // Set and cleared on the main thread; keeps a second request from starting.
    bool m_isLoadingName = false;
};
