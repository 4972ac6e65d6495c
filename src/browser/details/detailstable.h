#pragma once

#include "controls/iconview/iconviewhover.h"
#include "controls/iconview/itempictures.h"
#include "controls/lists/tableview.h"

class DetailsCell;
class DetailsModel;

// The rows of the details view. To mouse, tool tips and editing each field of a row is a cell of its own,
// although only the first column is there for Qt to paint.
class DetailsTable : public KVTableView {
public:
    explicit DetailsTable(QWidget *parent = nullptr);
    ~DetailsTable() override;

    std::function<void(const ItemRef &item, int rating)> rate; // a click on a star
    std::function<void(const ItemRef &catalog, qint16 findFileKind)> findKind; // on the legend of a catalogue
    std::function<void(const ItemRef &item, const QPoint &inWindow)> showQuickEdit;
    void setAllowQuickEdit(bool allow);

    DetailsModel &itemModel() const { return *m_model; }
    ItemPictures &pictures() { return m_pictures; }
    void showAnnotations(); // those that people have chosen

    QModelIndex indexAt(const QPoint &point) const override;
    QRect visualRect(const QModelIndex &index) const override;

protected:
    bool viewportEvent(QEvent *event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent *event) override;

private:
    explicit DetailsTable(DetailsModel *model, QWidget *parent);

    QStyleOptionViewItem optionOf(const QModelIndex &row) const;
    IndexRange visibleRows() const;
    bool pressControl(const QPoint &point);

    DetailsModel *const m_model;
    ItemPictures m_pictures;
    DetailsCell *const m_cell;
    IconViewHover m_hover;
    bool m_allowsQuickEdit = false;
    bool m_pressIsUsedUp = false;
};
