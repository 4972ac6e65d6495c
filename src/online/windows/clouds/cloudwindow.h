#pragma once

#include "controls/dialogs/toolwindow.h"
#include "online/clouds/cloudservice.h"

#include <QPointer>

class CloudWindow;
class ProgressView;
class QLabel;
class QStackedWidget;
class QVBoxLayout;

// An online service whose window opens, by a command, when there is something to see, to tell or to ask.
class ShownCloudService : public CloudService {
public:
    explicit ShownCloudService(const char *command)
        : m_command(command)
    {
    }

    void askToConnect(const CloudOutcome &why, std::function<void()> again) override;
    void tell(const QString &message) override;
    void workBegins() override;

    void connected(); // what waited for it goes on

protected:
    CloudWindow *window(); // in front of the others; null in a program without the command

private:
    friend CloudWindow;

    const char *const m_command;
    QPointer<CloudWindow> m_window;
    std::function<void()> m_again;
};

// A page on which people connect and begin, and in its place how far the work is, or what there is to say.
class CloudWindow : public ToolWindow {
public:
    CloudWindow(Keys keys, ShownCloudService &service);

    void showMessage(const QString &message); // until people have read it
    void showProgress(); // while there is work

protected:
    void addFirstPage(QWidget *page); // before any other
    void setFirstPage(QWidget *page); // from now on, and shows it
    void addPage(QWidget *page);
    void showPage(QWidget *page); // null: the first
    void leavePage(); // of work or a message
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
    bool m_closesByItself = false; // after work or a message, for which alone it is open
};

// Parts of its pages.
QLabel *wrappingLabel(); // for what others have written, too
