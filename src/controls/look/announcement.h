#pragma once

class QString;
class QWidget;

// Has screen readers say what people see happen while the focus is elsewhere.
void tellScreenReaders(QWidget &window, const QString &text);
