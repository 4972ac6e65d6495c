#pragma once

#include "catalog/items/annotationselector.h"
#include "controls/iconview/iconview.h"
#include "controls/iconview/itempictures.h"

#include <QPageLayout>

class QPrinter;
class Result;

// Pages of thumbnails with the chosen details below each, on the screen or on paper.
class PhotoSheet : private MVXIconViewDataSourceProtocol {
public:
    PhotoSheet(const ItemList &items, const QString &title);
    ~PhotoSheet() override;

    QSRIconView &view() const { return *m_view; } // shows the first page
    void applySettings(); // reads the preferences again

    // Writes a PDF file and shows progress. Reports errors.
    void writeContactSheetToFile(const QString &path);

    static QPageLayout paper();
    static void storePaper(const QPageLayout &paper);

private:
    int numberOfItemsInView() const override { return int(m_shown.size()); }
    QString nameOfItemAtIndex(int index) const override;
    QString annotationOfItemAtIndex(int index, int line) const override;
    int annotationLinesWanted(int line) const override { return m_annotations.at(line - 1).lines; }
    int ratingForItemAt(int index) const override;
    Picture iconOfItemAtIndex(int index, const QSize &size, double scale) override;
    QIcon badgeForItemAtIndex(int index) const override;

    void chooseItems();
    void applyFooter();
    Picture pictureForPaper(int index, const QSize &size, double scale);
    Result print(QPrinter &printer);

    const ItemList m_all;
    const QString m_title;
    ItemList m_shown;
    // Sort order, and whether to show only items with a thumbnail.
    std::optional<std::pair<int, bool>> m_choice;
    QList<IconAnnotation> m_annotations;
    bool m_showsGeotags = false;
    const std::unique_ptr<QSRIconView> m_view;
    ItemPictures m_pictures;

    // For printing, thumbnails are decoded in advance on all cores.
    int m_firstDecoded = 0;
    std::vector<QImage> m_decoded;
};
