#pragma once

class QPainter;
class QPrinter;
class QString;
class QWidget;
class VextalViewControllerProtocol;

// Both ask people first, and share one page layout.
void printView(VextalViewControllerProtocol &view, const QString &jobTitle, QWidget *window);
void runPageLayout(QWidget *window);

// QPainter::begin() for a printer that may have printed before. Its engine still has the last pen and brush,
// with which it would draw until others are set. False when it fails.
bool beginPrinting(QPainter &painter, QPrinter &printer);
