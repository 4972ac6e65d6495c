#pragma once

#include <QImage>
#include <QSizeF>
#include <memory>
#include <string>

namespace poppler {
class document;
}

// A PDF document. Pictures and sizes are those of its first page. Sizes are in points.
class PdfDocument {
public:
    // Null if the document cannot be read or needs a password.
    static std::unique_ptr<PdfDocument> open(const QString &path);
    static std::unique_ptr<PdfDocument> read(const QByteArray &document);
    ~PdfDocument();

    int pages() const;
    QString info(const std::string &key) const; // "Author", "Title" or "Keywords"; empty if there is none
    QString text(int page) const;

    // Media is the whole sheet, including everything that printers need around the page. Art is the part that
    // people should see. Anything outside the page's crop box stays white.
    enum Box { Media, Art };
    QSizeF size(Box box) const; // before rotation; empty if there is no page
    // Returns an upright picture, scaled down if the longer side exceeds `longestSide`.
    QImage picture(Box box, int longestSide) const;

private:
    explicit PdfDocument(std::unique_ptr<poppler::document> document);
    static std::unique_ptr<PdfDocument> usable(poppler::document *document);

    const std::unique_ptr<poppler::document> m_document;
};
