/*
 * Reads at most a fixed number of bytes from the end of a file and shows them as read-only text,
 * scrolled to the last line. It doesn't watch the file, so showEndOf() has to be called again for
 * newer lines.
 */
#include "controls/displays/logview.h"

#include "controls/displays/displays.texts.h"

#include <QFile>
#include <QFontDatabase>
#include <QScrollBar>
#include <QStringDecoder>

// Leaves out incomplete characters at the start and end.
static QString endOfLog(QFile &file, qint64 mostBytes)
{
    file.seek(qMax<qint64>(0, file.size() - mostBytes));
    const QByteArray bytes = file.read(mostBytes);
    // In UTF-8, bytes of the form 10xxxxxx continue a character, so the text starts at the first
    // other byte.
    const auto start = std::ranges::find_if(bytes, [](char byte) { return (byte & 0xC0) != 0x80; });
    return QStringDecoder(QStringDecoder::Utf8).decode(QByteArrayView(start, bytes.end()));
}

LogView::LogView(qint64 mostBytes, QWidget *parent)
    : QPlainTextEdit(parent)
    , m_mostBytes(mostBytes)
{
    setReadOnly(true);
    setFrameShape(QFrame::NoFrame);
    setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    setPlaceholderText(Text::LogIsEmpty());
    document()->setDocumentMargin(12);
}

void LogView::showEndOf(const QString &path)
{
    QFile file(path);
    // A file that can't be opened leaves the view empty, which shows the placeholder.
    setPlainText(file.open(QFile::ReadOnly) ? endOfLog(file, m_mostBytes) : QString());
    moveCursor(QTextCursor::End);
    verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
}
