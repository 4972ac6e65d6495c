#pragma once

#include "editing/panels/transferfield.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QPushButton;

// Brings what stands in one field of items into another. Items whose field is empty are passed over.
class TavTransferMetadataController : public QDialog {
public:
    // The source is chosen beforehand by its name (TransferField::name()).
    static void showTransferMetadataGuiForItems(const ItemList &items, const QString &selectSource = {});

private:
    TavTransferMetadataController(const ItemList &items, const QString &source);
    const TransferField &chosen(const QComboBox *menu) const;
    void transfer(const ItemList &items) const;

    const QList<TransferField> m_fields = TransferField::all();
    QComboBox *m_source, *m_target;
    QCheckBox *m_appends, *m_moves;
};
