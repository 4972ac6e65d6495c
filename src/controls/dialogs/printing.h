#pragma once

#include "core/base/results.h"

#include <functional>

class QPainter;
class QPrinter;
class QString;
class QWidget;
class VextalViewControllerProtocol;

// Both ask people first, and share one page layout.
void printView(VextalViewControllerProtocol &view, const QString &jobTitle, QWidget *window);
void runPageLayout(QWidget *window);

// All printing goes through this. `draw` prints; a PDF file takes its place when it is whole, for a printer
// tells nobody of a full disk. The caller tells a failure.
Result printWhole(QPrinter &printer, const std::function<Result()> &draw);

// QPainter::begin() for a printer that may have printed before. Its engine still has the last pen and brush,
// with which it would draw until others are set. False when it fails.
bool beginPrinting(QPainter &painter, QPrinter &printer);
