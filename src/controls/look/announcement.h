#pragma once

class QString;
class QWidget;

// Makes screen readers announce something that people can see happening while the focus is elsewhere.
void tellScreenReaders(QWidget &window, const QString &text);
