#pragma once

#include "core/preferences/pref.h"

#include <QCheckBox>

// A check box for a preference. Long titles wrap onto several lines.
class PreferenceCheckBox : public QCheckBox {
public:
    PreferenceCheckBox(const Pref<bool> &preference, QWidget *parent);

    int heightForWidth(int width) const override;

protected:
    bool hitButton(const QPoint &position) const override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect textRect(int width) const;
};
