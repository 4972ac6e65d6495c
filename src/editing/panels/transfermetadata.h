#pragma once

#include "editing/panels/transferfield.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QPushButton;

// Copies or moves the contents of one field to another. Skips items whose field is empty.
class TavTransferMetadataController : public QDialog {
public:
    // `selectSource` preselects the source field by its TransferField::name().
    static void showTransferMetadataGuiForItems(const ItemList &items, const QString &selectSource = {});

private:
    TavTransferMetadataController(const ItemList &items, const QString &source);
    const TransferField &chosen(const QComboBox *menu) const;
    void transfer(const ItemList &items) const;

    const QList<TransferField> m_fields = TransferField::all();
    QComboBox *m_source, *m_target;
    QCheckBox *m_appends, *m_moves;
};
