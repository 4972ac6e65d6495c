#pragma once

class QMenu;
class QToolBar;
class QWidget;

// Layouts contain short tokens such as "##12" instead of texts. These functions replace the tokens. Call them
// once, when a window is created and before it shows text that people typed.
void translateWindow(QWidget *window, bool setTitle);
void translateOneView(QWidget *view);
void translateToolbar(QToolBar *toolbar, unsigned table);
void translateCocoaMenu(QMenu *menu);
