#pragma once

#include <QList>
#include <functional>

class QLayout;
class QPushButton;
class QString;
class QWidget;

// What settings windows have in common.

// Tags of the command "openHelp".
enum class HelpTopic {
    GeneralPreferences = 1,
    Labels,
    CatalogingSettings,
    ExpertSettings,
    IgnoreLists,
    AudioCDs,
    OnlineServices,
};

QPushButton *helpButton(HelpTopic topic); // hidden if the program doesn't offer the command
QPushButton *plainButton(const QString &title, std::function<void()> run); // isn't pressed by Return
// The bottom row of a window.
QLayout *buttonLine(const QList<QWidget *> &left, const QList<QWidget *> &right);
