#pragma once

#include <QString>

class QMenu;
class QObject;

// The commands of the Help menu and the Help buttons that don't open one of our windows: links, feedback, and
// the check for updates.
void offerHelpCommands(QObject *owner);
void addLinksForLearning(QMenu *menu);
void addLinksToPeople(QMenu *menu); // also adds the feedback command
void addUpdateCheck(QMenu *menu); // adds nothing if there is no address to ask for the latest version

QString feedbackAddress();
