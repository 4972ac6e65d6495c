#pragma once

#include "core/feedback/alerts.h"

#include <QDialog>
#include <QIcon>
#include <functional>

class QCheckBox;
class QVBoxLayout;

// A message or a question. Create a new one each time and delete it afterwards.
//
// The first button is the default. Escape presses the button titled "Cancel", or else the second or the only
// button.
class NSCustomAlert : public QDialog {
public:
    explicit NSCustomAlert(QWidget *parent = nullptr);

    void setMessageText(const QString &text) { m_message = text; }
    void setInformativeText(const QString &text) { m_information = text; }
    void setAlertStyle(AlertStyle style) { m_style = style; }
    void setIcon(const QIcon &icon) { m_icon = icon; } // replaces the program's own icon
    QPushButton *addButtonWithTitle(const QString &title); // if you add none, there is an "OK" button
    QCheckBox *suppressionButton(); // "Do not show this message again"
    void setShowsSuppressionButton(bool shows) { m_showsSuppression = shows; }

    // Returns the AlertAnswer of the pressed button, in the order they were added.
    int runModal();
    void beginSheetModalForWindow(QWidget *window, std::function<void(int)> completionHandler);

    void reject() override;

private:
    void prepareLayout();
    void addTexts(QVBoxLayout *column);
    void addButtons(QVBoxLayout *column);
    QPushButton *escapeButton() const;
    QPixmap alertIcon() const;

    QString m_message, m_information;
    AlertStyle m_style = AlertStyle::Informational;
    QIcon m_icon;
    QList<QPushButton *> m_buttons;
    QPushButton *m_cancel = nullptr;
    QCheckBox *m_suppression = nullptr;
    bool m_showsSuppression = false;
};

// While this is installed, runAlert() shows alerts on the screen. If people are typing, the alert opens when
// they pause.
class AlertsInWindows : public AlertPresenter {
public:
    AlertsInWindows();
    int present(const Alert &alert) override;
};
