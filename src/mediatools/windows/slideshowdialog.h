#pragma once

#include "mediatools/windows/slideshow.h"

class QComboBox;
class QFormLayout;
class QSpinBox;
class TavColorWell;

// Starts with the choices made last since the program started.
class SlideShowDialog : public QDialog {
public:
    SlideShowDialog(const ItemList &slides, QWidget *parent);

    SlideShowSettings takeSettings() const; // also remembers them for the next show

private:
    QComboBox *addMenu(QFormLayout &form, TextID title, const QStringList &choices, int chosen);

    QComboBox *m_order, *m_presentation, *m_transition, *m_afterwards;
    QSpinBox *m_displayTime;
    TavColorWell *m_background;
};
