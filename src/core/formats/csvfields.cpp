/*
 * Splits a line into fields in one pass over its characters. fields() hands each character to a
 * method that depends on the state, and endField() stores a field and returns to Between.
 */
#include "core/formats/csvfields.h"

// Reads one line. Empty fields between two commas count, but not at the beginning or end of the line.
class CsvLine {
public:
    explicit CsvLine(const QString &line)
        : m_line(line)
    {
    }

    QStringList fields()
    {
        for (; m_at < m_line.size(); ++m_at) {
            const QChar c = m_line[m_at];
            if (c == ',' && m_state != Quoted)
                readComma();
            else if (c == '"' && m_state != Unquoted)
                readQuote();
            else
                readOther(c);
        }
        // A last field has no comma after it, and its closing quote may be missing.
        if (m_state != Between)
            endField();
        return m_fields;
    }

private:
    enum State { Between, Quoted, Unquoted };

    // In a,,b the first comma ends a, and the second adds an empty field because it directly
    // follows a comma. A comma at the beginning adds nothing.
    void readComma()
    {
        if (m_afterComma)
            m_fields.append(QString(""));
        if (m_state == Unquoted)
            endField();
        m_afterComma = true;
    }

    // Within quotes, a doubled quote stands for one, and a single one ends the field.
    void readQuote()
    {
        m_afterComma = false;
        if (m_state == Between) {
            m_state = Quoted;
        } else if (next(1) != '"') {
            endField();
        } else if (next(2) == ',' && m_field.isEmpty()) {
            endField();
            m_afterComma = true;
            m_at += 2;
        } else {
            m_field += '"';
            ++m_at;
        }
    }

    void readOther(QChar c)
    {
        m_afterComma = false;
        if (m_state == Between && c == ' ')
            return;
        if (m_state == Between)
            m_state = Unquoted;
        m_field += c;
    }

    void endField()
    {
        m_fields.append(m_field);
        m_field = "";
        m_state = Between;
    }

    // Past the end this is a null character, which equals neither a quote nor a comma.
    QChar next(qsizetype distance) const
    {
        return m_at + distance < m_line.size() ? m_line[m_at + distance] : QChar();
    }

    // Only a reference, so the line has to outlive this object.
    const QString &m_line;
    qsizetype m_at = 0;
    QStringList m_fields;
    QString m_field = "";
    State m_state = Between;
    bool m_afterComma = false;
};

QStringList arrayFromCSVFields(const QString &s)
{
    return CsvLine(s).fields();
}
