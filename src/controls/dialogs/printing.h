#pragma once

class QString;
class QWidget;
class VextalViewControllerProtocol;

// Both ask people first, and share one page layout.
void printView(VextalViewControllerProtocol &view, const QString &jobTitle, QWidget *window);
void runPageLayout(QWidget *window);
