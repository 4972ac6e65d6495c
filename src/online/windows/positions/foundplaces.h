#pragma once

#include "online/services/placeservices.h"

#include <QWidget>

class QLineEdit;
class QListWidget;

// What a search for places has found, in a panel above the bar with the field in which people typed. It lies
// inside the window of that field, which keeps the focus and lends it some keys, and stays until people close
// it. Whoever goes through its rows sees each place.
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
