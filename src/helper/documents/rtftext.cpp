/*
 * Extracts plain text from RTF in a single pass. RtfReader::read() passes controls to
 * readControl(), which hands symbols to readSymbol() and words to obey(), and collects other bytes
 * in m_bytes. These bytes are decoded together, with the encoding of the current font or else the
 * document's. They must be decoded before the font, the encoding or the group changes and before a
 * character is added directly, or they would get the wrong encoding or position. Braces save and
 * restore the state of a group.
 */
#include "helper/documents/rtftext.h"

#include <QHash>
#include <QSet>
#include <QStringDecoder>
#include <algorithm>
#include <vector>

namespace {
const QHash<QByteArrayView, QChar> &charactersByWord()
{
    // The keys are views of string literals, so words from the document can be looked up without a
    // copy.
    static const QHash<QByteArrayView, QChar> characters{{"par", u'\n'}, {"line", u'\n'}, {"sect", u'\n'},
        {"page", u'\n'}, {"row", u'\n'}, {"cell", u'\t'}, {"tab", u'\t'}, {"emdash", u'\u2014'},
        {"endash", u'\u2013'}, {"lquote", u'\u2018'}, {"rquote", u'\u2019'}, {"ldblquote", u'\u201C'},
        {"rdblquote", u'\u201D'}, {"bullet", u'\u2022'}, {"emspace", u'\u2003'}, {"enspace", u'\u2002'}};
    return characters;
}

bool beginsWhatIsNoText(QByteArrayView word)
{
    // Each of these words hides the rest of its group, including the groups inside it.
    static const QSet<QByteArrayView> words{"annotation", "bkmkend", "bkmkstart", "colortbl", "fldinst",
        "filetbl", "footer", "footerf", "footerl", "footerr", "footnote", "header", "headerf", "headerl",
        "headerr", "info", "listtable", "nonshppict", "object", "objdata", "pict", "private", "revtbl",
        "stylesheet", "tc", "xe"};
    return words.contains(word);
}

// Fonts specify their encoding as the number of a Windows character set.
QByteArray encodingOfCharset(int charset)
{
    static const QHash<int, QByteArray> encodings{{77, "macintosh"}, {128, "windows-932"},
        {129, "windows-949"}, {134, "GBK"}, {136, "Big5"}, {161, "windows-1253"}, {162, "windows-1254"},
        {163, "windows-1258"}, {177, "windows-1255"}, {178, "windows-1256"}, {186, "windows-1257"},
        {204, "windows-1251"}, {222, "windows-874"}, {238, "windows-1250"}, {255, "IBM437"}};
    // Unlisted character sets give an empty name, which makes decodeBytes() use the document's
    // encoding.
    return encodings.value(charset);
}

QByteArray encodingOfCodepage(int codepage)
{
    constexpr int macRoman = 10000, utf8 = 65001;
    if (codepage == macRoman || codepage == utf8)
        return codepage == utf8 ? "UTF-8" : "macintosh";
    // For example, 1251 becomes "windows-1251". The two numbers above don't follow this pattern.
    return "windows-" + QByteArray::number(codepage);
}

class RtfReader {
public:
    RtfReader(QByteArrayView document, qsizetype limit)
        : m_document(document)
        , m_limit(limit)
    {
    }
    QString read();

private:
    // The settings that end with a group. An inner group starts with a copy of them, so hidden
    // text stays hidden in it.
    struct Group {
        bool isText = true;
        int font = 0;
        // Number of bytes after a Unicode character for readers that don't support Unicode.
        int lengthOfFallback = 1;
    };

    bool atEnd() const { return m_position >= m_document.size(); }
    char next() { return atEnd() ? '\0' : m_document[m_position++]; }
    void readControl();
    void readSymbol(char symbol);
    void obey(QByteArrayView word, int number);
    bool describeEncoding(QByteArrayView word, int number);
    void addByte(char byte);
    void add(QChar character);
    void decodeBytes();

    const QByteArrayView m_document;
    const qsizetype m_limit;
    qsizetype m_position = 0;
    std::vector<Group> m_outerGroups;
    Group m_group;
    // Filled while the font table is read. Text that comes later finds its encoding here by font
    // number.
    QHash<int, QByteArray> m_fontEncodings;
    QByteArray m_encoding = "windows-1252";
    QByteArray m_bytes; // not decoded yet, because a character may have several bytes
    int m_bytesToSkip = 0;
    QString m_text;
};

QString RtfReader::read()
{
    // Bytes not decoded yet count too, otherwise a long run of plain text would be collected far
    // beyond the limit.
    while (!atEnd() && m_text.size() + m_bytes.size() < m_limit) {
        const char c = next();
        if (c == '\\') {
            readControl();
        } else if (c == '{' || c == '}') {
            decodeBytes();
            // A fallback doesn't extend beyond its group, so a brace ends the skipping.
            m_bytesToSkip = 0;
            if (c == '{') {
                m_outerGroups.push_back(m_group);
            } else if (!m_outerGroups.empty()) {
                // A closing brace without an opening one is ignored and leaves the settings as
                // they are.
                m_group = m_outerGroups.back();
                m_outerGroups.pop_back();
            }
        } else if (c != '\r' && c != '\n') {
            // Bare line breaks are dropped because they only wrap the file's lines. Paragraphs end
            // with a control.
            addByte(c);
        }
    }
    decodeBytes();
    return m_text.left(m_limit);
}

bool isLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

// A control is a word, an optional number, and an optional space that ends it.
void RtfReader::readControl()
{
    // In "\f2 Hello", the word is "f", the number is 2, the space is dropped, and the text goes on
    // with "H".
    const qsizetype start = m_position;
    while (!atEnd() && isLetter(m_document[m_position]))
        ++m_position;
    if (m_position == start)
        return readSymbol(next());
    const QByteArrayView word = m_document.sliced(start, m_position - start);

    const qsizetype numberStart = m_position;
    if (!atEnd() && m_document[m_position] == '-')
        ++m_position;
    while (!atEnd() && isDigit(m_document[m_position]))
        ++m_position;
    const QByteArrayView number = m_document.sliced(numberStart, m_position - numberStart);
    if (!atEnd() && m_document[m_position] == ' ')
        ++m_position;
    // A word without a number counts as 1, which is also the default length of a fallback.
    obey(word, number.isEmpty() ? 1 : number.toByteArray().toInt());
}

void RtfReader::readSymbol(char symbol)
{
    switch (symbol) {
    case '\'': {
        // "\'e9" gives the byte 0xE9. The appended "?" stands in if there are no hex digits, so
        // front() has something to return.
        const char digits[] = {next(), next()};
        return addByte(QByteArray::fromHex(QByteArray(digits, 2)).append('?').front());
    }
    case '*': // marks something that not all readers support
        m_group.isText = false;
        return;
    case '~':
        return add(QChar::Nbsp);
    case '_':
        return add(u'\u2011');
    case '\r':
    case '\n':
        // A backslash at the end of a line means a new paragraph. After "\r", read() drops the
        // "\n" of the same line break.
        return add(u'\n');
    case '\\':
    case '{':
    case '}':
        // Escaped characters are ordinary bytes, so they can also be part of a fallback that is
        // skipped.
        return addByte(symbol);
    }
}

void RtfReader::obey(QByteArrayView word, int number)
{
    if (const QChar character = charactersByWord().value(word); !character.isNull()) {
        add(character);
    } else if (word == "u") {
        add(QChar(char16_t(number)));
        m_bytesToSkip = m_group.lengthOfFallback;
    } else if (word == "uc") {
        m_group.lengthOfFallback = number;
    } else if (word == "bin") {
        // Raw data follows, in which braces and backslashes mean nothing. The clamp keeps the
        // position within the document if the number is negative or too large.
        m_position += std::clamp<qsizetype>(number, 0, m_document.size() - m_position);
    } else if (!describeEncoding(word, number) && beginsWhatIsNoText(word)) {
        m_group.isText = false;
    }
}

bool RtfReader::describeEncoding(QByteArrayView word, int number)
{
    // Must come first, as the word may change the encoding that the collected bytes need.
    decodeBytes();
    if (word == "f")
        m_group.font = number;
    else if (word == "fonttbl")
        m_group.isText = false;
    else if (word == "fcharset")
        m_fontEncodings[m_group.font] = encodingOfCharset(number);
    else if (word == "ansicpg")
        m_encoding = encodingOfCodepage(number);
    else if (word == "mac")
        m_encoding = "macintosh";
    else if (word == "pc")
        m_encoding = "IBM437";
    else if (word == "pca")
        m_encoding = "IBM850";
    else
        return false;
    return true;
}

void RtfReader::addByte(char byte)
{
    // Fallback bytes are counted even in hidden groups.
    if (m_bytesToSkip > 0)
        --m_bytesToSkip;
    else if (m_group.isText)
        m_bytes += byte;
}

void RtfReader::add(QChar character)
{
    decodeBytes();
    if (m_group.isText)
        m_text += character;
}

void RtfReader::decodeBytes()
{
    if (m_bytes.isEmpty())
        return;
    const QByteArray ofFont = m_fontEncodings.value(m_group.font);
    QStringDecoder decoder(ofFont.isEmpty() ? m_encoding : ofFont);
    // Latin-1 is used if Qt doesn't support the encoding, so the text isn't lost.
    m_text += decoder.isValid() ? QString(decoder(m_bytes)) : QString::fromLatin1(m_bytes);
    m_bytes.clear();
}
}

QString rtfText(QByteArrayView document, qsizetype limit)
{
    return RtfReader(document, limit).read();
}
