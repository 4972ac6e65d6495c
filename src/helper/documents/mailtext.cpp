/*
 * Turns a mail file into text: the main headers, an empty line and the body. openMessage finds the
 * message within the file and parses it with GMime, decodeMailSubject decodes each header, and
 * MailBody gathers text parts while GMime walks through the message. GMime's objects and strings
 * are held by smart pointers, which release them with the matching function.
 */
#include "helper/documents/mailtext.h"

#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/htmltext.h"
#include "metadata/readers/plaintext.h"

#include <QRegularExpression>
#include <gmime/gmime.h>
#include <memory>

namespace {
struct ReleaseGObject {
    void operator()(void *object) const { g_object_unref(object); }
};
template <typename T>
using GObjectRef = std::unique_ptr<T, ReleaseGObject>;
using GText = std::unique_ptr<char, decltype(&g_free)>;

// Returns where the message starts and ends in the file. An .emlx file has the message's length in a line
// before it, and a property list after it.
std::pair<qint64, qint64> messageBounds(const QString &path)
{
    constexpr quint32 longestLengthLine = 32;
    constexpr qint64 endOfFile = -1;
    const QByteArray head = firstBytesOf(path, longestLengthLine);
    // Without a line end, indexOf returns -1 and the start becomes 0, which the check below takes
    // as no length line.
    const qint64 start = head.indexOf('\n') + 1;
    const qint64 length = leadingNumber(QString::fromLatin1(head)).value_or(0);
    if (!path.endsWith(".emlx", Qt::CaseInsensitive) || start == 0 || length <= 0)
        return {0, endOfFile};
    // With a length of 1234 and a first line of 11 bytes, the message spans bytes 11 to 1245. A
    // length that isn't below the file size can't be right, so the rest of the file is read
    // instead.
    return {start, quint64(length) < feGetFileSize(path) ? start + length : endOfFile};
}

// GMime reads the parts from the file only when needed.
GObjectRef<GMimeMessage> openMessage(const QString &path)
{
    // GMime must be initialised before its first use. The static variable makes this happen just
    // once, even with several threads.
    [[maybe_unused]] static const bool isReady = (g_mime_init(), true);
    int file;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return nullptr;
    const auto [start, end] = messageBounds(path);
    // Closes the file.
    const GObjectRef<GMimeStream> stream(g_mime_stream_fs_new_with_bounds(file, start, end));
    const GObjectRef<GMimeParser> parser(g_mime_parser_new_with_stream(stream.get()));
    return GObjectRef<GMimeMessage>(g_mime_parser_construct_message(parser.get(), nullptr));
}

// Some programs omit the "=" padding of Base64 words, and GMime would then lose their last characters. This
// adds it.
QString decodeMailSubject(const char *rawValue)
{
    // The second group holds the Base64 letters. It must be followed directly by "?=", so words
    // that already have padding don't match and stay as they are.
    static const QRegularExpression word(R"((=\?[^?\s]+\?[bB]\?)([A-Za-z0-9+/]+)(?=\?=))");
    const GText unfolded(g_mime_utils_header_unfold(rawValue), g_free);
    // Latin-1 maps each byte to one character and back, so raw UTF-8 in a header survives the
    // round trip through QString.
    const QString value = QString::fromLatin1(unfolded.get());
    QString padded;
    qsizetype done = 0;
    for (const QRegularExpressionMatch &match : word.globalMatch(value)) {
        // Fills the word up to a multiple of four: "SGk" has 3 letters, -3 & 3 is 1, and it
        // becomes "SGk=". The match ends before "?=", so the padding lands in the right place.
        padded += value.sliced(done, match.capturedEnd() - done) + QString(-match.capturedLength(2) & 3, '=');
        done = match.capturedEnd();
    }
    padded += value.sliced(done);
    return QString::fromUtf8(
        GText(g_mime_utils_header_decode_text(nullptr, padded.toLatin1()), g_free).get());
}

// Collects text parts, starting with the first, until there is enough text.
struct MailBody {
    void add(GMimeObject *part);
    void addText(GMimeTextPart *part, bool isHtml);

    // Must stay the first member, because bodyOf initialises it by position.
    quint32 limit; // 0: no limit
    QString text;
    bool isComplete = false;
    bool hasParts = false;
};

void MailBody::add(GMimeObject *part)
{
    // GMime's walk can't be stopped early, so the remaining parts are skipped here.
    if (isComplete)
        return;
    GMimeContentType *type = g_mime_object_get_content_type(part);
    const auto is = [&](const char *subtype) { return g_mime_content_type_is_type(type, "text", subtype); };
    // An encrypted part has no readable text. Its content type is given instead, and nothing after
    // it is added.
    if (QByteArray(g_mime_content_type_get_media_subtype(type)).toLower().contains("encrypted")) {
        text += "Content-Type: " + QString::fromUtf8(g_mime_object_get_header(part, "Content-Type"));
        isComplete = true;
    } else if (GMIME_IS_MULTIPART(part)) {
        hasParts = true;
    } else if (GMIME_IS_TEXT_PART(part) && (!hasParts || is("plain") || is("html"))) {
        addText(GMIME_TEXT_PART(part), is("html"));
    }
}

void MailBody::addText(GMimeTextPart *part, bool isHtml)
{
    constexpr quint32 enough = 50;
    const GText bytes(g_mime_text_part_get_text(part), g_free);
    const QString words = decodedPlainText(QByteArrayView(bytes.get()), false).remove('\r');
    if (words.isEmpty())
        return;
    // The limit is raised to at least 50, because the length test below needs that many reliable
    // characters.
    text += isHtml ? extractTextFromHTML(words, limit ? qMax(limit, enough) : 0) : words;
    if (!text.isEmpty() && !text.endsWith('\n'))
        text += '\n';
    const bool isBase64 = g_mime_part_get_content_encoding(GMIME_PART(part)) == GMIME_CONTENT_ENCODING_BASE64;
    // A short part, such as one of 30 characters, is followed by the next one, until there are
    // more than 50 in total. A Base64 part ends the search however short its text is, unless it is
    // empty.
    isComplete = isBase64 || text.size() > enough;
}

QString bodyOf(GMimeMessage *message, quint32 limit)
{
    MailBody body{limit};
    if (g_mime_message_get_mime_part(message)) {
        g_mime_message_foreach(
            message,
            [](GMimeObject *, GMimeObject *part, void *to) { static_cast<MailBody *>(to)->add(part); },
            &body);
    }
    return body.text;
}
}

QString miReadAppleMailFiles(const QString &path, quint32 limit)
{
    const GObjectRef<GMimeMessage> message = openMessage(path);
    QString text;
    if (!message)
        return text;
    GMimeHeaderList *headers = g_mime_object_get_header_list(GMIME_OBJECT(message.get()));
    for (const char *name : {"From", "To", "Cc", "Bcc", "Subject"}) {
        if (GMimeHeader *header = g_mime_header_list_get_header(headers, name))
            text +=
                QLatin1String(name) + ": " + decodeMailSubject(g_mime_header_get_raw_value(header)) + '\n';
    }
    const QString body = bodyOf(message.get(), limit);
    if (!body.isEmpty() && !text.isEmpty())
        text += '\n';
    // The limit applies to the body alone, and the headers come on top. Without a limit,
    // beginningOf must be skipped, as it would cut the text to nothing.
    return text + (limit ? beginningOf(body, limit) : body);
}
