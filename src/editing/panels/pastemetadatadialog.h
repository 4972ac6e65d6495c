#pragma once

#include "catalog/changes/itemchange.h"

#include <QDialog>

class QCheckBox;

// Asks which of the copied values to paste, and remembers the choice.
class PasteMetadataDialog : public QDialog {
public:
    explicit PasteMetadataDialog(const ItemChange &copied);

    static ItemChange chosenOf(ItemChange copied); // removes the values that people don't want to paste

private:
    void storeChoice() const;
    void followBoxes(); // updates the checkbox for all values

    QCheckBox *m_all;
    QList<QCheckBox *> m_boxes; // in the order of valuesToPaste()
};
