#pragma once

#include "catalog/items/itemref.h"
#include "search/query/findquery.h"

#include <QStringList>
#include <QWidget>
#include <functional>
#include <vector>

class QComboBox;
class QPushButton;

// A menu for choosing where to search. For selected catalogs, it also shows their number and a button that
// opens the catalog selector.
class SearchScope : public QWidget {
public:
    enum class Offers { CatalogContents, CatalogsThemselvesToo };

    explicit SearchScope(Offers offers, QWidget *parent = nullptr);

    std::function<void()> changed; // called when people change it

    qint16 source() const; // a FindSource
    void setSource(qint16 source); // if it isn't offered, selects all catalogs
    int position() const; // the position in the menu, which a window can store
    void setPosition(int position);

    // The UUIDs of the selected catalogs. A stored search can list catalogs that this database doesn't have.
    // They are kept until people choose others.
    QStringList selectedCatalogs() const { return m_selected; }
    void setSelectedCatalogs(const QStringList &uuids);

    void showQuery(const findQueryRecord &query);
    void addTo(findQueryRecord &query) const;

    std::vector<quint32> catalogs() const; // all catalogs that would be searched
    // False if people want to search selected catalogs but have selected none. This also beeps and opens the
    // selector.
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
