#pragma once

#include "core/base/results.h"

#include <functional>

class QPainter;
class QPrinter;
class QString;
class QWidget;
class VextalViewControllerProtocol;

// Both show the print dialog first and share one page layout.
void printView(VextalViewControllerProtocol &view, const QString &jobTitle, QWidget *window);
void runPageLayout(QWidget *window);

// Use this for all printing. `draw` does the printing. When printing to a PDF file, the file appears only
// when it's complete, because QPrinter doesn't report a full disk. The caller must tell people if this fails.
Result printWhole(QPrinter &printer, const std::function<Result()> &draw);

// QPainter::begin() for a printer that may have printed before. The printer's engine keeps the last pen and
// brush and would draw with them until others are set. Returns false if it fails.
bool beginPrinting(QPainter &painter, QPrinter &printer);
