#pragma once

#include "search/query/findquery.h"

#include <QComboBox>

// Parts that the controls of all conditions use.

// As wide as its current text needs, up to a limit. Usually as wide as its longest entry, or a fixed width.
class ConditionPopUp : public QComboBox {
public:
    ConditionPopUp(const QString &name, int usualWidth, int mostNeeded);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

private:
    const int m_usualWidth; // 0: as wide as its longest entry
    const int m_mostNeeded;
};

QVariant valueOfRow(const findQueryRow &row, QString *secondText = nullptr);
QComboBox *addPopUp(QWidget &input, const QString &name); // adds it after the existing controls
