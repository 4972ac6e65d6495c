/*
 * Shows the progress of a whole run of copies in one row. The copier announces a file with
 * beginsFile and then reports each portion to goesOnAfter, whose answer tells it whether to
 * continue. Both lead to show, which limits how often the row changes.
 */
#include "organize/copying/copyprogress.h"

#include "core/files/fileengine.h"
#include "core/text/textformats.h"
#include "organize/copying/copying.texts.h"

void CopyProgress::open(const QString &title, TextID prompt, TextID stopButton)
{
    if (m_row)
        return;
    m_row.emplace(ProgressLook{title, prompt, 0, stopButton}, ListedProgress::Pause::Impossible);
    m_row->hidePictureAndNumber();
    m_row->setItemName(Text::PreparingCopy(), Progress::Shown::AtOnce);
}

bool CopyProgress::isCancelled() const
{
    return m_row && m_row->isCancelled();
}

void CopyProgress::cancel()
{
    if (m_row)
        m_row->cancel();
}

void CopyProgress::setRest(quint64 bytes, quint64 files)
{
    // Starts from what is already copied, so the bar doesn't jump back: 30 MB copied and 70 MB
    // left make 100 MB.
    m_total = m_copied + bytes;
    m_filesLeft = files;
}

void CopyProgress::changeRest(qint64 bytes, qint64 files)
{
    // Negative values wrap around when they become unsigned, and the addition wraps back, so this
    // also subtracts.
    m_total += quint64(bytes);
    m_filesLeft += quint64(files);
}

void CopyProgress::beginsFile(const QByteArray &source, quint64 size)
{
    m_file = source;
    m_fileSize = size;
    m_copiedOfFile = 0;
    show();
}

bool CopyProgress::goesOnAfter(quint64 moreBytes)
{
    m_copied += moreBytes;
    m_copiedOfFile += moreBytes;
    if (moreBytes > 0)
        show();
    return !isCancelled();
}

void CopyProgress::show()
{
    constexpr std::chrono::milliseconds betweenShowings(100);
    // A new timer has already expired, so the first call displays at once.
    if (!m_row || !m_nextShowing.hasExpired())
        return;
    m_nextShowing.setRemainingTime(betweenShowings);
    m_row->setCaption(fileNameText(m_file.sliced(m_file.lastIndexOf('/') + 1)));
    m_row->setItemName(
        Text::BytesOfBytes(PMRStringMakeSizeString(m_copiedOfFile), PMRStringMakeSizeString(m_fileSize)),
        Progress::Shown::AtOnce);
    m_row->setBar(m_copied, m_total);
    if (m_filesLeft > 0)
        m_row->setNumber(m_filesLeft);
}
