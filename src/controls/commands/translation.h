#pragma once

class QMenu;
class QToolBar;
class QWidget;

// Layouts carry short tokens such as "##12" in place of texts. A window is translated once, when it is
// made and before people's own texts are filled in.
void translateWindow(QWidget *window, bool setTitle);
void translateOneView(QWidget *view);
void translateToolbar(QToolBar *toolbar, unsigned table);
void translateCocoaMenu(QMenu *menu);
