#include "metadata/audio/id3frames.h"

#include "core/base/bytes.h"
#include "core/preferences/pref.h"
#include "metadata/audio/id3.h"

#include <algorithm>

namespace {
const Pref<bool> readID3ExtendedTags{"readID3ExtendedTags", true};

enum class Id3Frame { Text, Genre, Track, Disc, Year, Tempo, Comment, Lyrics, UserText, Picture };

struct Id3FrameRow {
    QByteArrayView shortId; // in version 2.2
    QByteArrayView id;
    Id3Frame kind;
    QString mp3TagsData::*tag = nullptr;
};

const Id3FrameRow id3FrameRows[] = {
    {"TT2", "TIT2", Id3Frame::Text, &mp3TagsData::title},
    {"TP1", "TPE1", Id3Frame::Text, &mp3TagsData::artist},
    {"TP2", "TPE2", Id3Frame::Text, &mp3TagsData::albumArtist},
    {"TAL", "TALB", Id3Frame::Text, &mp3TagsData::album},
    {"TCM", "TCOM", Id3Frame::Text, &mp3TagsData::composer},
    {"TCO", "TCON", Id3Frame::Genre},
    {"TSS", "TSSE", Id3Frame::Text, &mp3TagsData::encoder},
    {"", "TENC", Id3Frame::Text, &mp3TagsData::encodedBy},
    {"", "TSRC", Id3Frame::Text, &mp3TagsData::isrc},
    {"TDS", "YTDS", Id3Frame::Text, &mp3TagsData::lyrics}, // description of a podcast
    {"TRK", "TRCK", Id3Frame::Track},
    {"TPA", "TPOS", Id3Frame::Disc},
    {"TYE", "TYER", Id3Frame::Year},
    {"", "TDRC", Id3Frame::Year},
    {"TBP", "TBPM", Id3Frame::Tempo},
    {"COM", "COMM", Id3Frame::Comment},
    {"ULT", "USLT", Id3Frame::Lyrics},
    {"", "TXXX", Id3Frame::UserText},
    {"PIC", "APIC", Id3Frame::Picture},
};

const Id3FrameRow *id3FrameRow(QByteArrayView id)
{
    const auto *row = std::ranges::find_if(
        id3FrameRows, [&](const Id3FrameRow &row) { return row.id == id || row.shortId == id; });
    return row == std::end(id3FrameRows) ? nullptr : row;
}

// Reads the fields of a frame in order. The first byte of a frame is the encoding of its texts. Each text
// ends with a zero character or at the end of the frame.
class Id3Fields {
public:
    explicit Id3Fields(QByteArrayView data)
        : m_reader(data)
        , m_encoding(m_reader.u8())
        , m_order(m_encoding == Utf16BigEndian ? ByteReader::BigEndian : ByteReader::LittleEndian)
    {
    }

    bool atEnd() const { return !m_reader.ok() || m_reader.atEnd(); }
    void skip(qsizetype count) { m_reader.skip(count); }
    QByteArrayView rest() { return m_reader.take(quint64(m_reader.left())); }
    QString text() { return isWide() ? wideText() : byteText(); }

    QString byteText()
    {
        const QByteArrayView bytes = ByteReader(m_reader).take(quint64(m_reader.left()));
        const qsizetype length = std::find(bytes.begin(), bytes.end(), '\0') - bytes.begin();
        m_reader.skip(qMin(length + 1, bytes.size()));
        return zeroEndedText(bytes.first(length));
    }

private:
    enum Encoding : quint8 { Latin1, Utf16, Utf16BigEndian, Utf8 };

    // Some programs declare Latin-1 but write UTF-16 with a byte order mark.
    bool isWide() const
    {
        const QByteArrayView mark = ByteReader(m_reader).take(2);
        return m_encoding == Utf16 || m_encoding == Utf16BigEndian || mark == "\xFF\xFE"
            || mark == "\xFE\xFF";
    }

    // A text without a byte order mark has the same byte order as the previous one.
    QString wideText()
    {
        constexpr char16_t mark = 0xFEFF, swappedMark = 0xFFFE;
        QString text;
        while (const char16_t unit = ByteReader(m_reader.take(2), m_order).u16()) {
            if (unit == swappedMark)
                m_order = m_order == ByteReader::BigEndian ? ByteReader::LittleEndian : ByteReader::BigEndian;
            else if (unit != mark)
                text += QChar(unit);
        }
        return text;
    }

    ByteReader m_reader;
    const quint8 m_encoding;
    ByteReader::Order m_order;
};

// Version 2.4 can have several texts; older versions separate values with slashes.
QString id3Values(Id3Fields &fields, int version)
{
    QString values = fields.text();
    while (version == 4 && !fields.atEnd())
        addTagText(values, fields.text(), u'/');
    return isPlayersOwnText(values) ? QString() : values;
}

QString id3Genres(Id3Fields &fields, int version)
{
    QStringList names = genreNames(fields.text());
    while (version == 4 && !fields.atEnd())
        names << genreNames(fields.text());
    names.removeDuplicates();
    return names.join(", ");
}

// The frame has a language, a description and the text.
QString id3DescribedText(Id3Fields &fields)
{
    fields.skip(3);
    const QString description = fields.text();
    // Some programs leave out the description.
    const QString text = fields.atEnd() ? description : fields.text();
    return isPlayersOwnText(description) || isPlayersOwnText(text) ? QString() : text;
}

// The frame has a description and the text. ffmpeg stores comments here, with the description "comment".
QString id3UserText(Id3Fields &fields)
{
    QString text = fields.text();
    if (text.compare(QLatin1String("comment"), Qt::CaseInsensitive) == 0)
        text.clear();
    addTagText(text, fields.text());
    return isPlayersOwnText(text) ? QString() : text;
}

// Some programs leave out a field, or end a UTF-16 description with a single zero. So look for the start of
// the picture.
QByteArrayView pictureBehindFields(QByteArrayView data, QByteArrayView byFields)
{
    constexpr qsizetype longestFields = 1024;
    constexpr QByteArrayView starts[] = {"\xFF\xD8\xFF", "\x89PNG"};
    if (std::ranges::any_of(starts, [&](QByteArrayView start) { return byFields.startsWith(start); }))
        return byFields;
    const QByteArrayView head = data.first(qMin(data.size(), longestFields));
    for (const QByteArrayView start : starts) {
        if (const qsizetype at = head.indexOf(start); at >= 0)
            return data.sliced(at);
    }
    return byFields;
}

// The frame has the format (three letters in 2.2, then a MIME type), the type of picture, a description and
// the picture.
QByteArray id3Picture(QByteArrayView data, int version)
{
    Id3Fields fields(data);
    if (version == 2)
        fields.skip(3);
    else
        fields.byteText();
    fields.skip(1);
    fields.text();
    return pictureBehindFields(data, fields.rest()).toByteArray();
}
}

Id3Frames::Id3Frames(int version, mp3TagsData &tags)
    : m_version(version)
    , m_readsUserTexts(readID3ExtendedTags.get())
    , m_tags(tags)
{
}

bool Id3Frames::wants(QByteArrayView id) const
{
    const Id3FrameRow *row = id3FrameRow(id);
    return row && (row->kind != Id3Frame::UserText || m_readsUserTexts)
        && (row->kind != Id3Frame::Picture || m_tags.cover.isEmpty());
}

void Id3Frames::read(QByteArrayView id, QByteArrayView data)
{
    if (!wants(id))
        return;
    const Id3FrameRow &row = *id3FrameRow(id);
    Id3Fields fields(data);
    switch (row.kind) {
    case Id3Frame::Text:
        addTagText(m_tags.*row.tag, id3Values(fields, m_version));
        break;
    case Id3Frame::Genre:
        addTagText(m_tags.genre, id3Genres(fields, m_version));
        break;
    case Id3Frame::Track:
        mp3DecodeTrackInfo(fields.text(), &m_tags.track, &m_tags.trackCount);
        break;
    case Id3Frame::Disc:
        mp3DecodeTrackInfo(fields.text(), &m_tags.discNumber, &m_tags.discCount);
        break;
    case Id3Frame::Year:
        m_tags.year = tagYear(fields.text());
        break;
    case Id3Frame::Tempo:
        m_tags.tempo = tagNumber(fields.text());
        break;
    case Id3Frame::Comment:
        addTagText(m_comments, id3DescribedText(fields), m_version == 2 ? u' ' : u'\n');
        break;
    case Id3Frame::Lyrics:
        addTagText(m_tags.lyrics, id3DescribedText(fields));
        break;
    case Id3Frame::UserText:
        addTagText(m_comments, id3UserText(fields), u'\n');
        break;
    case Id3Frame::Picture:
        if (data.size() >= smallestCover)
            m_tags.cover = id3Picture(data, m_version);
        break;
    }
}

void Id3Frames::finish()
{
    if (!m_comments.isEmpty())
        m_tags.comment = m_comments;
}
