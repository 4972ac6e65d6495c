/*
 * Finds XMP packets in files, and checks and rewrites packets before the toolkit parses them.
 * reasonableXmp() converts a packet to UTF-8, lets ElementSizes walk through the tags to estimate
 * the toolkit's work, and then rewrites some character references. Scanning is separate:
 * scanForXmpPackets() feeds a file piece by piece to a PacketScanner, which keeps unfinished
 * packets between pieces and hands complete ones to a callback. findPdfPacket() reads one place
 * near the beginning of a PDF instead. Neither of these two checks whether the packet can be
 * parsed.
 */
#include "metadata/xmp/xmppacket.h"

#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"

#include <QList>
#include <QStringDecoder>
#include <memory>

// The array sizes of these markers include the closing zero, so the length of the text is sizeof
// minus 1.
static constexpr char packetBegin[] = "<?xpacket begin=";
static constexpr char packetEnd[] = "<?xpacket end=";
static constexpr char instructionEnd[] = "?>";
// 64 MiB, which is 67,108,864 bytes. It applies to packets before their conversion, to what
// PacketScanner collects while it waits for an end, and to the length given in a PDF.
static constexpr qsizetype largestPacket = 64 << 20;

namespace {
// Goes through the tags of an XML text and estimates how much work they will be for the toolkit.
class ElementSizes {
public:
    explicit ElementSizes(QByteArrayView text)
        : m_text(text)
    {
    }

    // Returns true only if the tags run out before a limit is exceeded. readTag() moves at least
    // past the opening bracket, so the loop always ends.
    bool areReasonable()
    {
        constexpr qsizetype deepest = 1000;
        constexpr qint64 mostComparisons = 100'000'000; // about a second
        while (m_comparisons <= mostComparisons && m_inside.size() <= deepest) {
            m_position = m_text.indexOf('<', m_position);
            if (m_position < 0)
                return true;
            // XMP needs no document type, and its entities could expand to any number of elements.
            if (startsWith("<!DOCTYPE"))
                return false;
            readTag();
        }
        return false;
    }

private:
    static constexpr QByteArrayView commentBegin = "<!--";

    // What is known about an element that is still open. The last entry of m_inside is the
    // innermost one.
    struct Element {
        qint64 properties = 0;
        bool isDescription = false; // an <rdf:Description>; several of them may describe the same thing
    };

    bool startsWith(QByteArrayView mark) const { return m_text.sliced(m_position).startsWith(mark); }
    void skipPast(QByteArrayView mark)
    {
        // If the mark is missing, the rest of the text counts as skipped, and areReasonable() then
        // finds no further tag.
        const qsizetype found = m_text.indexOf(mark, m_position);
        m_position = found < 0 ? m_text.size() : found + mark.size();
    }

    void skipComment()
    {
        m_position += commentBegin.size(); // "<!-->" doesn't end the comment
        skipPast("-->");
    }

    void readTag()
    {
        // Comments, CDATA sections and instructions may contain brackets and quotes that don't
        // belong to tags. They must be recognized first and skipped as a whole, because
        // readBegin() takes whatever is left.
        if (startsWith(commentBegin))
            skipComment();
        else if (startsWith("<![CDATA["))
            skipPast("]]>");
        else if (startsWith("<?"))
            skipPast(instructionEnd);
        else if (startsWith("</"))
            readEnd();
        else
            readBegin();
    }

    // The toolkit compares each property with all previous ones of the same element.
    void addProperties(Element &element, qint64 count)
    {
        // New properties are compared with the earlier ones and with each other: 4 attributes on
        // an element with 10 properties add 4 * 10 + 16 / 2 = 48. Children come one at a time, so
        // n of them add n * (n - 1) / 2, and 14,143 children of one element exceed the limit of
        // 100 million.
        m_comparisons += count * element.properties + count * count / 2;
        element.properties += count;
    }

    void readBegin()
    {
        const Element outer = m_inside.isEmpty() ? Element() : m_inside.last();
        Element element;
        // Test this before readAttributes() moves m_position past the tag.
        element.isDescription = startsWith("<rdf:Description");
        // Descriptions inside the same element share one count. If the first one ends with 300
        // properties, leaveElement() passes that number to the outer element, and the second one
        // starts at 300 instead of 0. Other elements count as one more property of their parent,
        // unless they are list items.
        if (element.isDescription)
            element.properties = outer.properties;
        else if (!m_inside.isEmpty() && !startsWith("<rdf:li"))
            addProperties(m_inside.last(), 1);
        int attributes = 0;
        const bool isOpen = readAttributes(&attributes);
        addProperties(element, attributes);
        m_inside.append(element);
        if (!isOpen)
            leaveElement();
    }

    void readEnd()
    {
        // The name isn't compared with that of the open element. An end tag without an open
        // element is ignored.
        skipPast(">");
        if (!m_inside.isEmpty())
            leaveElement();
    }

    void leaveElement()
    {
        const Element element = m_inside.takeLast();
        if (element.isDescription && !m_inside.isEmpty())
            m_inside.last().properties = element.properties;
    }

    // Reads up to the end of the tag. Returns false if that also ends the element.
    bool readAttributes(int *count)
    {
        // Each attribute has one quoted value, so it is enough to count those: a="1" b='2' gives
        // 2. Namespace declarations count, too. A bracket inside quotes doesn't end the tag.
        for (; m_position < m_text.size(); ++m_position) {
            const char c = m_text[m_position];
            // Looks at the character before the bracket and moves past the bracket in the same
            // step.
            if (c == '>')
                return m_text[m_position++ - 1] != '/';
            if (c != '"' && c != '\'')
                continue;
            // Jumps to the closing quote, which the loop then steps over. If there is none, the
            // loop stops at the end of the text.
            m_position = m_text.indexOf(c, m_position + 1);
            if (m_position < 0)
                m_position = m_text.size() - 1;
            ++*count;
        }
        return false;
    }

    QByteArrayView m_text;
    qsizetype m_position = 0;
    QList<Element> m_inside;
    qint64 m_comparisons = 0;
};

// Detects the encoding from the first bytes, the way the toolkit does; empty for UTF-8.
std::optional<QStringConverter::Encoding> wideEncoding(QByteArrayView packet)
{
    if (packet.size() < 4)
        return {};
    // A packet normally begins with a bracket: 00 3C is UTF-16BE, and 00 00 00 3C is UTF-32BE.
    if (packet[0] == 0)
        return packet[1] == 0 ? QStringConverter::Utf32BE : QStringConverter::Utf16BE;
    if (packet.startsWith("\xFE\xFF"))
        return QStringConverter::Utf16BE;
    // FF FE also begins the byte order mark of UTF-32LE, FF FE 00 00, so the next two bytes
    // decide. Without a mark, 3C 00 3F 00 is UTF-16LE and 3C 00 00 00 is UTF-32LE.
    if (packet[1] == 0 || packet.startsWith("\xFF\xFE"))
        return packet[2] == 0 && packet[3] == 0 ? QStringConverter::Utf32LE : QStringConverter::Utf16LE;
    return {};
}

QByteArray packetInUtf8(QByteArrayView packet)
{
    const auto encoding = wideEncoding(packet);
    if (!encoding)
        return packet.toByteArray();
    const QByteArray text = QString(QStringDecoder(*encoding).decode(packet)).toUtf8();
    // The declaration would still name the old encoding.
    const bool isDeclared = text.startsWith("<?xml") && text.size() > 5 && QChar::isSpace(uchar(text[5]));
    // The test for a space tells the declaration from instructions such as xml-stylesheet, which
    // are kept.
    return isDeclared ? text.mid(text.indexOf(instructionEnd) + 2) : text;
}

// The toolkit turns references such as &#xF6; into spaces, but understands &#246;. Both have the same length,
// which matters because there may be millions of them.
QByteArray withDecimalReferences(QByteArray text)
{
    constexpr char mark[] = "&#x";
    constexpr qsizetype digits = 2, length = 6;
    for (qsizetype at = text.indexOf(mark); at >= 0; at = text.indexOf(mark, at + 1)) {
        bool isNumber = false;
        // In &#xF6; the digits are at positions 3 and 4, and the semicolon is at 5. F6 is 246.
        // Smaller numbers are padded, so &#x41; becomes &#065;, and two digits give at most 255,
        // which fits into three places. Longer references such as &#x20AC; stay as they are.
        const uint letter = text.mid(at + length - 1 - digits, digits).toUInt(&isNumber, 16);
        if (isNumber && text.mid(at + length - 1, 1) == ";")
            text.replace(at, length, "&#" + QByteArray::number(letter).rightJustified(3, '0') + ';');
    }
    return text;
}
}

std::optional<QByteArray> reasonableXmp(QByteArrayView packet)
{
    if (packet.size() > largestPacket)
        return {};
    const QByteArray text = packetInUtf8(packet);
    // The toolkit detects the encoding again, so the converted text must not look like a wide one.
    // Otherwise, the toolkit would read something else than what ElementSizes has checked.
    if (wideEncoding(text) || !ElementSizes(text).areReasonable())
        return {};
    return withDecimalReferences(text);
}

bool toolkitLosesLetters(QByteArrayView packet)
{
    return withDecimalReferences(packet.toByteArray()) != packet;
}

namespace {
// Finds packets in data that arrives in pieces.
class PacketScanner {
public:
    // Keeps only a reference to the function, which must outlive the scanner.
    explicit PacketScanner(const std::function<bool(QByteArrayView packet)> &visit)
        : m_visit(visit)
    {
    }

    bool add(QByteArrayView piece)
    {
        m_bytes.append(piece);
        // One piece may complete several packets.
        while (findBegin() && findEnd()) {
            // If a packet was cut off, only its beginning is left, followed by the next packet.
            const qsizetype begin = m_bytes.lastIndexOf(packetBegin, m_searched - 1);
            if (!m_visit(QByteArrayView(m_bytes).sliced(begin, m_searched - begin)))
                return false;
            // The packet was a view into m_bytes, so `visit` must not keep it beyond its call.
            dropBefore(m_searched);
        }
        return true;
    }

private:
    void dropBefore(qsizetype position)
    {
        m_bytes.remove(0, position);
        m_searched = 0;
        m_isInside = false;
    }

    bool findBegin()
    {
        if (m_isInside)
            return true;
        const qsizetype begin = m_bytes.indexOf(packetBegin);
        // A marker may be split between two pieces.
        dropBefore(begin >= 0 ? begin : qMax(qsizetype(0), m_bytes.size() - qsizetype(sizeof packetBegin)));
        // Set this after dropBefore(), which clears it. While it is true, m_bytes starts with a
        // begin marker.
        m_isInside = begin >= 0;
        return m_isInside;
    }

    // Sets m_searched to the end of the packet.
    bool findEnd()
    {
        // Continues where the previous search stopped, so that a long packet isn't searched from
        // its beginning again for each piece.
        const qsizetype mark = m_bytes.indexOf(packetEnd, m_searched);
        const qsizetype end = mark < 0 ? -1 : m_bytes.indexOf(instructionEnd, mark);
        if (end >= 0) {
            m_searched = end + qsizetype(sizeof instructionEnd) - 1;
            return true;
        }
        // Stay at an end marker whose instruction isn't complete yet. Otherwise, go back 15 bytes,
        // because this marker may be split, too.
        m_searched = mark >= 0 ? mark : qMax(qsizetype(0), m_bytes.size() - qsizetype(sizeof packetEnd));
        if (m_bytes.size() > largestPacket) {
            // The end is too far away, so give up this packet. Go on with the latest begin marker,
            // or, if that is the current one at position 0, remove it so that findBegin() looks
            // for another.
            const qsizetype latest = m_bytes.lastIndexOf(packetBegin);
            dropBefore(latest > 0 ? latest : qsizetype(sizeof packetBegin));
        }
        return false;
    }

    const std::function<bool(QByteArrayView packet)> &m_visit;
    QByteArray m_bytes;
    qsizetype m_searched = 0;
    bool m_isInside = false;
};
}

int scanForXmpPackets(const QString &path, const std::function<bool(QByteArrayView packet)> &visit)
{
    constexpr quint64 pieceSize = 65536;
    int file;
    if (const int error = feOpenExistingFilePath(path, &file, false))
        return error;
    PacketScanner scanner(visit);
    const auto piece = std::make_unique<char[]>(pieceSize);
    quint64 done = 0;
    for (quint64 offset = 0; feReadFromFile(file, offset, pieceSize, piece.get(), &done) == 0 && done > 0;
         offset += done) {
        if (!scanner.add({piece.get(), qsizetype(done)}))
            break;
    }
    feCloseFile(file);
    return 0;
}

QByteArrayView withoutBytesAroundPacket(QByteArrayView bytes)
{
    const qsizetype begin = qMax(qsizetype(0), bytes.indexOf(packetBegin));
    const qsizetype mark = bytes.lastIndexOf(packetEnd);
    // This covers a missing end marker, too, because its position is -1. The view then reaches to
    // the end of the bytes.
    const qsizetype end = mark < begin ? -1 : bytes.indexOf(instructionEnd, mark);
    return end < 0 ? bytes.sliced(begin) : bytes.sliced(begin, end + 2 - begin);
}

// Reads up to `length` bytes from `offset`.
static QByteArray bytesAt(const QString &path, quint64 offset, qsizetype length)
{
    int file;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return {};
    // Allocates no more than the size of the file, because the requested length may come from the
    // document itself.
    QByteArray bytes(qMin(length, qsizetype(feGetEOF(file))), Qt::Uninitialized);
    quint64 done = 0;
    feReadFromFile(file, offset, quint64(bytes.size()), bytes.data(), &done);
    feCloseFile(file);
    // The rest of the buffer was not filled.
    bytes.truncate(qsizetype(done));
    return bytes;
}

int findPdfPacket(const QString &path, QByteArray *packet)
{
    constexpr qsizetype beginningSize = 1024, moreBytes = 10;
    constexpr char lengthMark[] = "<</Subtype/XML/Length ", packetClose[] = "</x:xmpmeta>";
    const QByteArray beginning = bytesAt(path, 0, beginningSize);
    // The XMP standard puts this ID into the opening instruction of a packet.
    const qsizetype id = beginning.indexOf("W5M0MpCehiHzreSzNTczkc9d");
    if (id < 0)
        return Result::Ok;
    const qsizetype start = beginning.indexOf("<x:xmpmeta xmlns:x=", id);
    const qsizetype mark = beginning.indexOf(lengthMark);
    if (start < 0 || mark < 0 || beginning.indexOf(">>", mark) < 0)
        return Result::Failed;
    // Starts right behind the mark. With a length of 3201, 3211 bytes are read from the opening
    // tag on.
    const QByteArray digits = beginning.sliced(mark + qsizetype(sizeof lengthMark) - 1);
    const qint64 length = leadingNumber(QString::fromLatin1(digits)).value_or(0);
    if (length <= 0 || length > largestPacket)
        return Result::Ok;
    *packet = bytesAt(path, quint64(start), length + moreBytes);
    // The bytes may reach beyond the packet, so cut them behind the closing tag. If there is none,
    // they are returned as they are.
    const qsizetype close = packet->indexOf(packetClose);
    if (close >= 0)
        packet->truncate(close + qsizetype(sizeof packetClose) - 1);
    return Result::Ok;
}
