#pragma once

#include "controls/dialogs/toolwindow.h"
#include "online/clouds/cloudservice.h"

#include <QPointer>

class CloudWindow;
class ProgressView;
class QLabel;
class QStackedWidget;
class QVBoxLayout;

// An online service with a window. A command opens the window when there is something to show or ask.
class ShownCloudService : public CloudService {
public:
    explicit ShownCloudService(const char *command)
        : m_command(command)
    {
    }

    void askToConnect(const CloudOutcome &why, std::function<void()> again) override;
    void tell(const QString &message) override;
    void workBegins() override;

    void connected(); // continues the work that was waiting for the connection

protected:
    CloudWindow *window(); // brings it to the front; null if the program doesn't have the command

private:
    friend CloudWindow;

    const char *const m_command;
    QPointer<CloudWindow> m_window;
    std::function<void()> m_again;
};

// A window that shows one page at a time: one to connect and start, one for progress, and one for messages.
class CloudWindow : public ToolWindow {
public:
    CloudWindow(Keys keys, ShownCloudService &service);

    void showMessage(const QString &message); // until people click OK
    void showProgress(); // until the work is done

protected:
    void addFirstPage(QWidget *page); // call this before addPage()
    void setFirstPage(QWidget *page); // makes it the first page and shows it
    void addPage(QWidget *page);
    void showPage(QWidget *page); // null for the first page
    void leavePage(); // leaves the progress or message page
    void refreshProgress();
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    friend ShownCloudService;

    QWidget *messagePage();

    ShownCloudService &m_service;
    QStackedWidget *const m_pages;
    QWidget *m_first = nullptr;
    ProgressView *const m_progress;
    QWidget *const m_progressPage;
    QLabel *const m_message;
    QWidget *const m_messagePage;
    // True if the window opened only for a task or message, so it closes afterwards.
    bool m_closesByItself = false;
};

// Helpers for building pages.
QLabel *wrappingLabel(); // shows plain text, so it's safe for texts from elsewhere
