#pragma once

#include <QList>
#include <functional>

class QLayout;
class QPushButton;
class QString;
class QWidget;

// What windows of settings have in common.

// The tags of the command "openHelp".
enum class HelpTopic {
    GeneralPreferences = 1,
    Labels,
    CatalogingSettings,
    ExpertSettings,
    IgnoreLists,
    AudioCDs,
    OnlineServices,
};

QPushButton *helpButton(HelpTopic topic); // hidden in a program that does not offer the command
QPushButton *plainButton(const QString &title, std::function<void()> run); // Return does not press it
// The last line of a window.
QLayout *buttonLine(const QList<QWidget *> &left, const QList<QWidget *> &right);
