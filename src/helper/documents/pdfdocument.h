#pragma once

#include <QImage>
#include <QSizeF>
#include <memory>
#include <string>

namespace poppler {
class document;
}

// A PDF document, of which the first page is shown. Sizes are in points.
class PdfDocument {
public:
    // Null when it cannot be read, or only with a password.
    static std::unique_ptr<PdfDocument> open(const QString &path);
    static std::unique_ptr<PdfDocument> read(const QByteArray &document);
    ~PdfDocument();

    int pages() const;
    QString info(const std::string &key) const; // "Author", "Title", "Keywords"; empty when it has none
    QString text(int page) const;

    // Of the page as it is printed, with what printers need around it; and of what people are to see. What
    // lies outside the page's own clip stays white.
    enum Box { Media, Art };
    QSizeF size(Box box) const; // as it is stored, before it is turned; empty without a page
    // Upright, reduced until the longer side fits.
    QImage picture(Box box, int longestSide) const;

private:
    explicit PdfDocument(std::unique_ptr<poppler::document> document);
    static std::unique_ptr<PdfDocument> usable(poppler::document *document);

    const std::unique_ptr<poppler::document> m_document;
};
