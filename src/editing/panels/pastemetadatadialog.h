#pragma once

#include "catalog/items/itemchange.h"

#include <QDialog>

class QCheckBox;

// Asks which of the copied values are pasted. The choice is remembered.
class PasteMetadataDialog : public QDialog {
public:
    explicit PasteMetadataDialog(const ItemChange &copied);

    static ItemChange chosenOf(ItemChange copied); // without what people do not want

private:
    void storeChoice() const;
    void followBoxes(); // by the one for all

    QCheckBox *m_all;
    QList<QCheckBox *> m_boxes; // as valuesToPaste()
};
