/*
 * Fills in the templates of a web gallery. The constructor reads both templates with the sizes
 * they set, then index makes the page of a folder and media the page of one picture. Each gives
 * its template a function that returns the text for a token. Tokens about an item are looked up in
 * the tables of GalleryTokens, and unknown ones become empty text. Apart from the count of
 * columns, which all galleries share, making pages changes no state.
 */
#include "export/gallery/gallerypages.h"

#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/userlocale.h"
#include "core/text/common.texts.h"
#include "export/gallery/gallery.texts.h"

#include <QDate>
#include <QUrl>

// Used if the template sets no thumbnail size, or one that isn't positive.
static constexpr int usualThumbnail = 320;
// Templates that don't set a number of columns use that of the last page, even from another gallery.
static std::atomic<int> thumbnailColumns = 4;

// Safe in text and in attributes, whichever quotes they use.
static QString escaped(const QString &value)
{
    // toHtmlEscaped leaves single quotes alone. They are replaced afterwards, so that the "&" of
    // "&#39;" isn't escaped again: "O'Neil" becomes "O&#39;Neil".
    return value.toHtmlEscaped().replace('\'', "&#39;");
}

static bool isToken(const QString &token, const char *name)
{
    return token.compare(QLatin1StringView(name), Qt::CaseInsensitive) == 0;
}

// Looks for the name anywhere in the token, because such a token also carries its number.
static bool setsNumber(const QString &token, const char *name)
{
    return token.contains(QLatin1StringView(name), Qt::CaseInsensitive);
}

QString GalleryItem::folderUrl() const
{
    // Percent encoding leaves only ASCII and encodes quotes and slashes too, so the result fits
    // into an attribute without further escaping. "Summer 1" becomes "Summer%201/index.html".
    return QString::fromLatin1(QUrl::toPercentEncoding(folder)) + "/index.html";
}

// The values of tokens for items, with one table for each way to get them.
struct GalleryTokens {
    // The getter is passed to itemText, and common escapes the result.
    struct Value {
        const char *name;
        const char *getter;
    };
    // The word is a function that is called when the page is filled, not when the table is built.
    struct Word {
        const char *name;
        TextID word;
    };
    struct Made {
        const char *name;
        QString (*value)(const VextalItem &item);
    };
    // The result goes into the page unchanged, so each function has to escape the texts of the
    // item itself.
    struct Html {
        const char *name;
        QString (*html)(const GalleryPages &pages, const GalleryItem &item);
    };

    static const Value values[];
    static const Word words[];
    static const Made made[];
    // Searched before the other tables, so "FileSize" gives a different text here than on media
    // pages, which use only `common`.
    static const Html html[]; // on folder pages

    // Returns null if the table has no such token.
    template <typename Row, size_t count>
    static const Row *rowOf(const Row (&table)[count], const QString &token)
    {
        // The first match wins, regardless of case. The tables are static, so the returned pointer
        // stays valid.
        const auto row =
            std::ranges::find_if(table, [&](const Row &row) { return isToken(token, row.name); });
        return row == std::end(table) ? nullptr : row;
    }

    static QString image(const QString &source, const GalleryItem &item, QSize size)
    {
        // A single call of arg with all four strings replaces them at once. Chained calls would
        // take a "%3" in an item's name for a placeholder.
        return QString("<img src=\"%1\" title=\"%2\" width=\"%3\" height=\"%4\"  loading=\"lazy\">")
            .arg(source, escaped(item.item->name()), QString::number(size.width()),
                QString::number(size.height()));
    }
    static QString link(const QString &url, const QString &html)
    {
        return "<a href=\"" + url + "\">" + html + "</a>";
    }
    static QString previewUrl(const GalleryPages &pages, const GalleryItem &item)
    {
        return item.isFolder() && pages.m_hasFolderPicture ? "assets/folder.png" : item.thumbnailName();
    }
    static QString preview(const GalleryPages &pages, const GalleryItem &item)
    {
        // item.thumbnail holds the real size of the saved picture, so browsers can reserve the
        // space before it loads.
        const QString picture = image(previewUrl(pages, item), item, item.thumbnail);
        return pages.hasMediaPages() ? link(pageUrl(pages, item), picture) : picture;
    }
    static QString pageUrl(const GalleryPages &pages, const GalleryItem &item)
    {
        // Pictures have no address if the template has no media page, so the token becomes empty.
        return item.isFolder() ? item.folderUrl() : pages.hasMediaPages() ? item.pageName() : QString();
    }
    static QString fieldOf(const std::optional<AnnotationSelector> &field, const GalleryItem &item)
    {
        // A field that isn't chosen in the settings gives empty text.
        return field ? escaped(field->text(*item.item)) : QString();
    }
    static QString common(const GalleryPages &pages, const GalleryItem &item, const QString &token);
};

// Several tokens may share a getter, as "Longitude" and "GeoTag" do. This table is searched first
// in `common`, so a name added here hides the same name in `made` and `words`.
const GalleryTokens::Value GalleryTokens::values[] = {
    {"FileSize", "sizeInMB"},
    {"Comment", "comment"},
    {"MediaType", "filekind"},
    {"ImageSize", "dimensions"},
    {"ImageID", "EXIFImageID"},
    {"Maker", "EXIFCameraMaker"},
    {"Model", "EXIFCameraModel"},
    {"Software", "EXIFSoftware"},
    {"CaptureDate", "EXIFDateString"},
    {"CaptureDateOnly", "EXIFDateNoTimeString"},
    {"ShutterSpeed", "EXIFExposureTime"},
    {"FocalLength", "EXIFFocalLength"},
    {"Aperture", "EXIFFStop"},
    {"ISOSpeed", "EXIFISOSpeed"},
    {"Lens", "EXIFLensName"},
    {"Longitude", "EXIFGPS"},
    {"GeoTag", "EXIFGPS"},
    {"EXIFSummary", "EXIFSummary"},
    {"ObjectName", "IPTCObjectName"},
    {"People", "IPTCPersons"},
    {"State", "IPTCState"},
    {"Location", "IPTCLocation"},
    {"Headline", "XMPHeadline"},
    {"Country", "IPTCCountry"},
    {"City", "IPTCCity"},
    {"Credit", "XMPCredit"},
    {"Rating", "starRatingString"},
    {"AuthorTitle", "XMPBylineTitle"},
    {"Source", "XMPSource"},
    {"Transmission", "IPTCJobID"},
    {"RightsUsageTerms", "IPTCUsageTerms"},
    {"CreatorAddress", "XMPContactAddress"},
    {"CreatorCity", "XMPContactCity"},
    {"CreatorCountry", "XMPContactCountry"},
    {"CreatorEmail", "XMPContactEmail"},
    {"CreatorPhone", "XMPContactPhone"},
    {"CreatorPostcode", "XMPContactPostal"},
    {"CreatorState", "XMPContactState"},
    {"CreatorURL", "XMPContactWebsite"},
};

const GalleryTokens::Word GalleryTokens::words[] = {
    {"WordPrevious", Text::Previous},
    {"WordNext", Text::Next},
    {"WordIndex", Text::Index},
    {"WordCamera", Text::CameraModel},
    {"WordLensName", Text::Lens},
    {"WordFocalLength", Text::FocalLength},
    {"WordAperture", Text::Aperture},
    {"WordExposureTime", Text::ExposureTime},
    {"WordISO", Text::ISO},
    {"WordCopyright", Text::Copyright},
    {"WordFileSize", Text::FileSize},
    {"WordImageSize", Text::Size},
    {"WordImageID", Text::ImageID},
    {"WordCaptureDate", Text::CaptureDate},
    {"WordGPSLocation", Text::GPSPosition},
};

static QString firstOf(const VextalItem &item, QStringView getter, QStringView otherwise)
{
    const QString text = itemText(item, getter);
    return text.isEmpty() ? itemText(item, otherwise) : text;
}

// Uses the number format that maps and scripts expect, regardless of the locale.
template <double ExifPosition::*part>
static QString degrees(const VextalItem &item)
{
    const std::optional<ExifPosition> position = item.geotag();
    // Ten significant digits keep 48.137154 as it is. An item without a position gives a null
    // string, not 0, which would be a real place.
    return position ? QString::number((*position).*part, 'g', 10) : QString();
}

// For values that need more than one getter or another call. The functions return plain text,
// which `common` escapes.
const GalleryTokens::Made GalleryTokens::made[] = {
    {"Date", [](const VextalItem &item) { return item.stringForType(StringType::Created); }},
    {"Altitude", [](const VextalItem &item) { return item.exifTag(ExifText::Altitude); }},
    {"GPSLongitude", degrees<&ExifPosition::longitude>},
    {"GPSLatitude", degrees<&ExifPosition::latitude>},
    {"Keywords", [](const VextalItem &item) { return item.iptcStringForType(IptcText::KeywordLines); }},
    {"Copyright", [](const VextalItem &item) { return firstOf(item, u"EXIFCopyright", u"IPTCCopyright"); }},
    {"Author", [](const VextalItem &item) { return firstOf(item, u"IPTCByline", u"IPTCCaptionWriter"); }},
    {"Path",
        [](const VextalItem &item) {
            // An item without a path on disk shows its path in the catalog instead.
            const QString path = item.realFinderPath(false);
            return path.isEmpty() ? item.pathInCatalog(true, false) : path;
        }},
};

const GalleryTokens::Html GalleryTokens::html[] = {
    {"Preview", preview},
    {"PreviewURL", previewUrl},
    {"MediaOrFolderPath",
        [](const GalleryPages &, const GalleryItem &item) {
            // A folder leads to its index page, a picture to its large version.
            return item.isFolder() ? item.folderUrl() : item.pictureName();
        }},
    {"FilenameFolderURL",
        [](const GalleryPages &pages, const GalleryItem &item) {
            // fieldOf has already escaped the name, so it can be put into the link as it is.
            const QString name = fieldOf(pages.m_settings.nameField, item);
            return item.isFolder() ? link(item.folderUrl(), name) : name;
        }},
    {"SourceURL", pageUrl},
    {"FileSize",
        [](const GalleryPages &, const GalleryItem &item) {
            return escaped(item.item->stringForType(StringType::Size));
        }},
    {"ItemIndex", [](const GalleryPages &, const GalleryItem &item) { return QString::number(item.number); }},
};

// Answers the tokens that both kinds of pages share. The tables come first, then the names that
// depend on the settings.
QString GalleryTokens::common(const GalleryPages &pages, const GalleryItem &item, const QString &token)
{
    static const QString annotation = "Field_";
    const GallerySettings &settings = pages.m_settings;
    if (const Value *row = rowOf(values, token))
        return escaped(itemText(*item.item, QString::fromLatin1(row->getter)));
    if (const Made *row = rowOf(made, token))
        return escaped(row->value(*item.item));
    if (const Word *row = rowOf(words, token))
        return escaped(row->word());
    if (isToken(token, "Filename"))
        return fieldOf(settings.nameField, item);
    if (isToken(token, "Caption"))
        return fieldOf(settings.captionField, item);
    // A gallery without a name of its own shows that of the item's catalog.
    if (isToken(token, "Catalog"))
        return escaped(settings.name.isEmpty() ? item.item->catalogName() : settings.name);
    // Not escaped, unlike the other texts here, so markup in the description takes effect.
    if (isToken(token, "CatalogComment"))
        return settings.description;
    if (token.startsWith(annotation, Qt::CaseInsensitive))
        return escaped(item.item->customFieldValue(token.mid(annotation.size())));
    return {};
}

GalleryPages::GalleryPages(const GallerySettings &settings)
    : m_settings(settings)
    , m_hasFolderPicture(!settings.design.pathOf("assets/folder.png").isNull())
{
    const QString text = settings.design.page("index.html"), media = settings.design.page("media.html");
    m_media = media;
    m_hasMediaPages = !media.isEmpty();
    auto index = IndexTemplate::of(text);
    // An empty index template is told apart from one that has no place for items. In both cases
    // m_index keeps its default value.
    m_problem = text.isEmpty() ? Problem::NoIndex : index ? Problem::None : Problem::NoPlaceForItems;
    if (index)
        m_index = std::move(*index);
    const int size = numberInTemplate(text, "InThumbSize").value_or(0);
    // Zero, a negative number or no number gives 320, and a larger one is limited to
    // largestGalleryPicture.
    m_thumbnailSize = size > 0 ? std::min(size, largestGalleryPicture) : usualThumbnail;
    // Stays empty if the template sets no columns. `index` then leaves the shared number alone.
    m_columns = numberInTemplate(text, "InThumbColumns");
}

QString GalleryPages::filled(const TemplateText &text, const GalleryItem &item) const
{
    return text.filled([&](const QString &token) {
        // The table for folder pages goes first, and `common` answers the rest.
        const auto *row = GalleryTokens::rowOf(GalleryTokens::html, token);
        return row ? row->html(*this, item) : GalleryTokens::common(*this, item, token);
    });
}

// Repeats each row of the template as often as the items need.
QString GalleryPages::rows(const GalleryItems &items) const
{
    QString html;
    // Read once, so that the page keeps its number of columns even if another gallery changes it
    // meanwhile.
    const size_t columns = size_t(thumbnailColumns);
    // Ten items in four columns give the ranges 0 to 3, 4 to 7 and 8 to 9. The last row is shorter
    // and isn't padded.
    for (size_t begin = 0; begin < items.size(); begin += columns) {
        const size_t end = std::min(begin + columns, items.size());
        // Each cell template makes a row of its own for the same items. With two of them, a row of
        // pictures can be followed by a row with their names.
        for (const TemplateText &cell : m_index.cells) {
            html += "\n<tr>\n";
            for (size_t i = begin; i < end; ++i)
                html += filled(cell, items[i]);
            html += "\n</tr>\n";
        }
    }
    return html;
}

// For templates without table cells, and for the further list, which repeats the same items
// elsewhere on the page.
QString GalleryPages::list(const TemplateText &text, const GalleryItems &items) const
{
    QString html;
    for (const GalleryItem &item : items)
        html += filled(text, item);
    return html;
}

QString GalleryPages::index(const Folder &folder, const GalleryItems &items) const
{
    // Only the top folder has no parent. It shows the name of the gallery if there is one, while
    // subfolders always show their own.
    const bool isTop = folder.parent.isNull();
    const QString name = escaped(isTop && !m_settings.name.isEmpty() ? m_settings.name : folder.name);
    if (m_columns)
        thumbnailColumns = std::max(1, *m_columns);
    return m_index.page.filled([&](const QString &token) -> QString {
        if (isToken(token, "Catalog"))
            return name;
        if (isToken(token, "CatalogComment"))
            return m_settings.description;
        if (isToken(token, "Total"))
            return QString::number(items.size());
        if (isToken(token, "Date"))
            return escaped(userLocale().toString(QDate::currentDate(), QLocale::ShortFormat));
        // On the top page this token matches nothing further down either, so it becomes empty.
        if (isToken(token, "GoParent") && !isTop)
            return QString("<a href=\"../index.html\" title=\"%1\">%1</a>").arg(escaped(folder.parent));
        if (isToken(token, IndexTemplate::items))
            return m_index.cells.empty() ? list(m_index.list, items) : rows(items);
        return isToken(token, IndexTemplate::furtherItems) ? list(m_index.furtherList, items) : QString();
    });
}

static QString neighbour(const GalleryItems &items, size_t place, int step)
{
    // Going back from place 0, the unsigned sum wraps round to a huge number and ends the loop,
    // just as passing the last item does. Folders are skipped, because they have no media page.
    while ((place += size_t(step)) < items.size()) {
        if (!items[place].isFolder())
            return items[place].pageName();
    }
    return {};
}

QString GalleryPages::media(const GalleryItems &items, size_t place) const
{
    const GalleryItem &item = items[place];
    // The size tokens change this box while the page is being filled and print nothing, so they
    // affect only a "Media" token that comes after them. The thumbnail just supplies the
    // proportions: 240 by 320 becomes 450 by 600 in the default box.
    QSize box(800, 600);
    return m_media.filled([&](const QString &token) -> QString {
        if (setsNumber(token, "InMediaWidth"))
            box.setWidth(numberInToken(token));
        else if (setsNumber(token, "InMediaHeight"))
            box.setHeight(numberInToken(token));
        else if (isToken(token, "goPrevious"))
            return neighbour(items, place, -1);
        else if (isToken(token, "goNext"))
            return neighbour(items, place, 1);
        else if (isToken(token, "goIndex"))
            return "index.html";
        else if (isToken(token, "Total"))
            return QString::number(items.size());
        else if (isToken(token, "Running"))
            return QString::number(item.number);
        else if (isToken(token, "Media"))
            return GalleryTokens::image(
                item.pictureName(), item, item.thumbnail.scaled(box, Qt::KeepAspectRatio));
        else if (isToken(token, "MediaURL"))
            return item.pictureName();
        else
            return GalleryTokens::common(*this, item, token);
        // Only the two size tokens get here.
        return {};
    });
}

// The index template takes precedence over the media template, and a number that isn't positive
// counts as missing. The result is 0 if neither sets a width.
int mediaSizeOfTemplate(const GalleryTemplate &design)
{
    const int size = numberInTemplate(design.page("index.html"), "InMediaWidth").value_or(0);
    return size > 0 ? size : numberInTemplate(design.page("media.html"), "InMediaWidth").value_or(0);
}
