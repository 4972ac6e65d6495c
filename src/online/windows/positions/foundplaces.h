#pragma once

#include "online/services/placeservices.h"

#include <QWidget>

class QLineEdit;
class QListWidget;

// The results of a search for places, in a panel above the search field. The panel is a child of the field's
// window. The field keeps the focus and passes some keys on to the list. Selecting a row shows that place.
// The panel stays open until people close it.
class FoundPlacesPanel : public QWidget {
public:
    using Show = std::function<void(const ExifPosition &)>;
    FoundPlacesPanel(const QList<FoundPlace> &places, QLineEdit *field, Show show);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void place();
    bool takesKey(QKeyEvent *event);

    QLineEdit *const m_field;
    const QString m_searched;
    QListWidget *const m_list;
};
