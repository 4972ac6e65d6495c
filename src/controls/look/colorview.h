#pragma once

#include "controls/look/appearance.h"

#include <QWidget>

// An area filled with one color of the color scheme, such as the background of a bar or a dividing line.
class KVColorView : public QWidget {
public:
    using Color = QColor (KVAppearance::*)() const;

    explicit KVColorView(Color color, QWidget *parent = nullptr);
    static KVColorView *horizontalLine();

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    Color m_color;
};
