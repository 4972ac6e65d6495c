#pragma once

#include "catalog/items/itemref.h"
#include "search/query/findquery.h"

#include <QStringList>
#include <QWidget>
#include <functional>
#include <vector>

class QComboBox;
class QPushButton;

// Where a search looks: a pop-up, and while it stands on the selected catalogues their number and the button
// that opens the catalogue selector.
class SearchScope : public QWidget {
public:
    enum class Offers { CatalogContents, CatalogsThemselvesToo };

    explicit SearchScope(Offers offers, QWidget *parent = nullptr);

    std::function<void()> changed; // by people

    qint16 source() const; // FindSource
    void setSource(qint16 source); // one that is not offered: all catalogues
    int position() const; // in the pop-up, as a window may store it
    void setPosition(int position);

    // By UUID, since a stored search may name catalogues that this library does not have. They stay until
    // people choose others.
    QStringList selectedCatalogs() const { return m_selected; }
    void setSelectedCatalogs(const QStringList &uuids);

    void showQuery(const findQueryRecord &query);
    void addTo(findQueryRecord &query) const;

    std::vector<quint32> catalogs() const; // all that the search would look at, whatever the source
    // False, with a beep and the selector open, while no catalogue is selected that is to be searched.
    bool isValid();

private:
    void fill();
    void showSelection();
    void sourceChosen();
    void selectCatalogs();

    const Offers m_offers;
    QComboBox *const m_popUp;
    QPushButton *const m_button;
    QStringList m_selected;
};
