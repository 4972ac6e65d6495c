#pragma once

#include <QString>

class QMenu;
class QObject;

// What the Help menu and the Help buttons do that opens no window of ours: links, feedback, and the check
// for updates.
void offerHelpCommands(QObject *owner);
void addLinksForLearning(QMenu *menu);
void addLinksToPeople(QMenu *menu); // and the one for feedback
void addUpdateCheck(QMenu *menu); // nothing without the address of a feed

QString feedbackAddress();
