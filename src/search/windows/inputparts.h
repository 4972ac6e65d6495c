#pragma once

#include "search/query/findquery.h"

#include <QComboBox>

// What the controls of a condition share.

// As wide as its words need, up to a limit; usually as wide as its longest entry, or as it is told.
class ConditionPopUp : public QComboBox {
public:
    ConditionPopUp(const QString &name, int usualWidth, int mostNeeded);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

private:
    const int m_usualWidth; // 0: as its longest entry
    const int m_mostNeeded;
};

QVariant valueOfRow(const findQueryRow &row, QString *secondText = nullptr);
QComboBox *addPopUp(QWidget &input, const QString &name); // behind the controls that the input has
