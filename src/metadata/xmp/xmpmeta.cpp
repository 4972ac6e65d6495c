/*
 * Wraps the exempi toolkit, so that callers work with Qt types and positive error numbers instead
 * of toolkit handles. An XmpMeta owns one toolkit object, which parse() fills and the other
 * methods read or change; its pointer is null if initialize() has failed. Text passes through
 * reasonableXmp() before the toolkit parses it, also when add() merges two packets by joining
 * their serialized text. Results arrive in toolkit strings that are freed automatically, and the
 * number of an error has to be fetched with lastToolkitError() before the next toolkit call.
 */
#include "metadata/xmp/xmpmeta.h"

#include "core/text/strings.h"
#include "metadata/xmp/xmppacket.h"

#include <exempi/xmp.h>
#include <exempi/xmperrors.h>
#include <mutex>

namespace {
struct StringFree {
    void operator()(XmpStringPtr text) const { xmp_string_free(text); }
};
using ToolkitString = std::unique_ptr<_XmpString, StringFree>;

ToolkitString newString()
{
    return ToolkitString(xmp_string_new());
}

QByteArrayView bytesOf(const ToolkitString &text)
{
    // The view points into the toolkit's string, so it is valid only until that string is changed
    // or freed. Callers copy or convert it at once.
    return {xmp_string_cstr(text.get()), qsizetype(xmp_string_len(text.get()))};
}

bool registerSchemas()
{
    // The toolkit already knows the other schemas. Register these first, because otherwise a packet could use
    // their prefixes for its own schemas.
    static constexpr struct {
        const char *schema;
        const char *prefix;
    } table[] = {
        {XmpSchema::lightroom, "lr"},
        {XmpSchema::expressionMedia, "expressionmedia"},
        {XmpSchema::mediaPro, "mediapro"},
        {XmpSchema::digiKam, "digiKam"},
        {XmpSchema::microsoftPhoto, "MicrosoftPhoto"},
        {XmpSchema::microsoftRegions, "MP"},
        {XmpSchema::microsoftRegionInfo, "MPRI"},
        {XmpSchema::microsoftRegion, "MPReg"},
        {XmpSchema::acdsee, "acdsee"},
        {XmpSchema::astronomy, "avm"},
        {XmpSchema::regions, "mwg-rs"},
        {XmpSchema::tavrolind, "tavrolind"},
    };
    // Stops at the first schema that cannot be registered, and initialize() then returns false.
    return std::all_of(std::begin(table), std::end(table),
        [](const auto &row) { return xmp_register_namespace(row.schema, row.prefix, nullptr); });
}

// Returns the kind of a value; empty if there is none. Checking first keeps the toolkit from reporting an
// error for missing values.
std::optional<quint32> optionsOf(XmpPtr meta, const char *schema, const char *path)
{
    quint32 options = 0;
    // The value itself isn't needed, only its options, so no string is passed for it.
    return xmp_get_property(meta, schema, path, nullptr, &options) ? std::optional(options) : std::nullopt;
}
}

bool XmpMeta::initialize()
{
    static std::mutex mutex;
    static bool ready = false;
    // The lock covers the test as well, so a second thread waits until the first one has finished
    // the setup. After a failure, `ready` stays false and the next call tries again.
    const std::lock_guard lock(mutex);
    if (!ready)
        ready = xmp_init() && registerSchemas();
    return ready;
}

void XmpMeta::Free::operator()(_Xmp *meta) const
{
    xmp_free(meta);
}

XmpMeta::XmpMeta()
    : m_meta(initialize() ? xmp_new_empty() : nullptr)
{
}

int XmpMeta::parse(QByteArrayView packet)
{
    if (!m_meta)
        return -XMPErr_Unavailable;
    // From here on, each failure leaves a new, empty object, so nothing remains of the previous
    // contents or of a packet that was read halfway.
    std::optional<QByteArray> text = reasonableXmp(packet);
    if (!text) {
        m_meta.reset(xmp_new_empty());
        return -XMPErr_BadXMP;
    }
    for (const char quote : {'"', '\''}) // exiftool omits the last slash, other programs don't
        text->replace(XmpSchema::microsoftPhoto + QByteArray("/") + quote,
            XmpSchema::microsoftPhoto + QByteArray(1, quote));
    if (xmp_parse(m_meta.get(), text->constData(), size_t(text->size())))
        return 0;
    // Fetch the error before creating the new object, because that is another toolkit call and may
    // reset it.
    const int error = lastToolkitError();
    m_meta.reset(xmp_new_empty());
    return error;
}

QByteArray XmpMeta::serialize() const
{
    const ToolkitString text = newString();
    // The bytes are copied before the toolkit's string is freed. The result is empty if there is
    // no toolkit object or serializing fails.
    return m_meta && xmp_serialize(m_meta.get(), text.get(), 0, 0) ? bytesOf(text).toByteArray()
                                                                   : QByteArray();
}

int XmpMeta::add(const XmpMeta &other)
{
    // Inserts the other packet's descriptions behind the own ones, just before the last closing
    // rdf:RDF tag, and parses the joined text again. If the other packet has no description,
    // nothing changes. The limits of parse() apply to both packets together, and if it fails, this
    // object loses its own contents, too.
    constexpr char begin[] = "<rdf:Description", end[] = "</rdf:RDF>";
    QByteArray all = serialize();
    const QByteArray more = other.serialize();
    const qsizetype first = more.indexOf(begin), last = more.lastIndexOf(end);
    if (first < 0 || last < 0)
        return 0;
    const qsizetype place = all.lastIndexOf(end);
    return parse(all.insert(place, more.sliced(first, last - first)));
}

void XmpMeta::takeLostLetters(const XmpMeta &other)
{
    // The empty schema and path stand for the whole packet. Only leaves are visited, because
    // structures and lists have no text of their own.
    const std::unique_ptr<_XmpIterator, decltype(&xmp_iterator_free)> values(
        xmp_iterator_new(other.m_meta.get(), "", "", XMP_ITER_JUSTLEAFNODES), xmp_iterator_free);
    const ToolkitString schema = newString(), path = newString(), value = newString();
    while (values && xmp_iterator_next(values.get(), schema.get(), path.get(), value.get(), nullptr)) {
        const char *const place = xmp_string_cstr(schema.get());
        const QByteArray name = bytesOf(path).toByteArray();
        // A property that is missing here takes the other value, so it counts as equal and isn't
        // added.
        const QString whole = PMRStringFromUTF8(bytesOf(value)), here = property(place, name).value_or(whole);
        // Both texts must have the same length and may differ only where this one has a space: "B
        // ren" is replaced by "Bären", but "Baren" stays as it is.
        const bool isLost = here != whole
            && std::ranges::equal(here, whole, [](QChar a, QChar b) { return a == b || a == u' '; });
        if (isLost)
            setProperty(place, name, whole);
    }
}

bool XmpMeta::has(const char *schema, const QByteArray &path) const
{
    return m_meta && xmp_has_property(m_meta.get(), schema, path);
}

std::optional<QString> XmpMeta::property(const char *schema, const QByteArray &path) const
{
    const ToolkitString text = newString();
    if (!m_meta || !xmp_get_property(m_meta.get(), schema, path, text.get(), nullptr))
        return std::nullopt;
    return PMRStringFromUTF8(bytesOf(text));
}

std::optional<QString> XmpMeta::localizedText(const char *schema, const char *name) const
{
    const std::optional<quint32> options = m_meta ? optionsOf(m_meta.get(), schema, name) : std::nullopt;
    // Plain text and other kinds of lists give nothing, even if they have a value.
    if (!options || !XMP_IS_ARRAY_ALT(*options))
        return std::nullopt;
    const ToolkitString text = newString();
    if (!xmp_get_localized_text(m_meta.get(), schema, name, "", "x-default", nullptr, text.get(), nullptr))
        return std::nullopt;
    return PMRStringFromUTF8(bytesOf(text));
}

std::optional<XmpDate> XmpMeta::date(const char *schema, const char *name) const
{
    XmpDateTime date = {};
    // A value that exists but cannot be read as a date is treated like a missing one.
    if (!m_meta || !optionsOf(m_meta.get(), schema, name)
        || !xmp_get_property_date(m_meta.get(), schema, name, &date, nullptr))
        return std::nullopt;
    return XmpDate{date.year, date.month, date.day, date.hour, date.minute, date.second};
}

int XmpMeta::itemCount(const char *schema, const QByteArray &path) const
{
    const std::optional<quint32> options = m_meta ? optionsOf(m_meta.get(), schema, path) : std::nullopt;
    int count = 0;
    // The toolkit counts from 1, so this asks for the item after the last known one until there is
    // none. With three items, the requests for 1, 2 and 3 succeed, 4 fails, and the result is 3.
    // Anything but a list gives 0.
    while (options && XMP_IS_PROP_ARRAY(*options)
        && xmp_get_array_item(m_meta.get(), schema, path, count + 1, nullptr, nullptr))
        ++count;
    return count;
}

void XmpMeta::forEachItem(
    const char *schema, const QByteArray &path, const std::function<bool(const QString &item)> &visit) const
{
    const ToolkitString text = newString();
    const int count = itemCount(schema, path);
    for (int index = 1; index <= count; ++index) {
        // A null object doesn't get here, since itemCount() returns 0 for it. Structures have no
        // text of their own, so they come out empty and are skipped.
        xmp_get_array_item(m_meta.get(), schema, path, index, text.get(), nullptr);
        const QString item = PMRStringFromUTF8(bytesOf(text));
        if (!item.isEmpty() && !visit(item))
            return;
    }
}

QStringList XmpMeta::items(const char *schema, const QByteArray &path) const
{
    QStringList items;
    forEachItem(schema, path, [&](const QString &item) {
        items.append(item);
        return true;
    });
    return items;
}

int XmpMeta::setProperty(const char *schema, const QByteArray &path, const QString &value)
{
    return m_meta && xmp_set_property(m_meta.get(), schema, path, value.toUtf8(), 0) ? 0 : lastToolkitError();
}

int XmpMeta::setLocalizedText(const char *schema, const char *name, const QString &value)
{
    return m_meta && xmp_set_localized_text(m_meta.get(), schema, name, "", "x-default", value.toUtf8(), 0)
        ? 0
        : lastToolkitError();
}

int XmpMeta::setItems(const char *schema, const char *name, const QStringList &items, ItemOrder order)
{
    if (!m_meta)
        return -XMPErr_Unavailable;
    // Without this, the new items would be appended to the old ones. If `items` is empty, the
    // property is simply gone.
    remove(schema, name);
    // Kept becomes an rdf:Seq, Any becomes an rdf:Bag.
    const quint32 kind = order == ItemOrder::Kept ? XMP_PROP_ARRAY_IS_ORDERED : XMP_PROP_VALUE_IS_ARRAY;
    for (const QString &item : items) {
        // The first call creates the list. If a later one fails, the items before it remain.
        if (!xmp_append_array_item(m_meta.get(), schema, name, kind, item.toUtf8(), 0))
            return lastToolkitError();
    }
    return 0;
}

void XmpMeta::remove(const char *schema, const QByteArray &path)
{
    if (m_meta)
        xmp_delete_property(m_meta.get(), schema, path);
}

QByteArray xmpSchemaForPrefix(const char *prefix)
{
    const ToolkitString schema = newString();
    // This may be called before there is any XmpMeta, so it prepares the toolkit itself.
    return XmpMeta::initialize() && xmp_prefix_namespace_uri(prefix, schema.get())
        ? bytesOf(schema).toByteArray()
        : QByteArray();
}

QString xmpErrorText(int error)
{
    static constexpr struct {
        int error;
        const char *text;
    } table[] = {
        {XMPErr_Unavailable, "the toolkit cannot be used"},
        {XMPErr_BadParam, "bad parameter"},
        {XMPErr_BadValue, "bad value"},
        {XMPErr_NoMemory, "out of memory"},
        {XMPErr_BadFileFormat, "bad file format"},
        {XMPErr_BadXML, "no well-formed XML"},
        {XMPErr_BadRDF, "no valid RDF"},
        {XMPErr_BadXMP, "no valid XMP"},
        {XMPErr_BadUnicode, "bad characters"},
        {XMPErr_BadTIFF, "damaged TIFF"},
        {XMPErr_BadJPEG, "damaged JPEG"},
        {XMPErr_BadPSD, "damaged PSD"},
        {XMPErr_BadPSIR, "damaged image resources"},
        {XMPErr_BadIPTC, "damaged IPTC"},
    };
    for (const auto &row : table) {
        // The table has the toolkit's negative numbers, while callers pass positive ones:
        // XMPErr_BadXMP is -203 and arrives as 203.
        if (error == -row.error)
            return row.text;
    }
    return "error of the toolkit";
}

// The toolkit's error numbers are negative.
int lastToolkitError()
{
    // For example, -203 becomes 203. If the toolkit has recorded no error, 0 becomes 1, so that a
    // failed call isn't mistaken for a success.
    return qMax(1, -xmp_get_error());
}
