#include "organize/copying/copyprogress.h"

#include "core/feedback/multiprogress.h"
#include "core/files/fileengine.h"
#include "core/text/textformats.h"
#include "organize/copying/copying.texts.h"

void CopyProgress::open(const QString &title, TextID prompt, TextID stopButton)
{
    if (m_id != 0)
        return;
    multiProgressCreate(title, prompt, stopButton, 0, &m_id);
    multiProgressShowHidePreview(m_id, false);
    multiProgressShowNumberField(m_id, false);
    multiProgressSetSubPromptForce(m_id, Text::PreparingCopy());
}

CopyProgress::~CopyProgress()
{
    multiProgressRemoveProgress(m_id);
}

bool CopyProgress::isCancelled() const
{
    return m_id != 0 && multiProgressUserDidCancel(m_id);
}

void CopyProgress::cancel()
{
    multiProgressStopProgress(m_id);
}

void CopyProgress::setRest(quint64 bytes, quint64 files)
{
    m_total = m_copied + bytes;
    m_filesLeft = files;
}

void CopyProgress::changeRest(qint64 bytes, qint64 files)
{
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
    if (!m_nextShowing.hasExpired())
        return;
    m_nextShowing.setRemainingTime(betweenShowings);
    multiProgressSetPromptForce(m_id, fileNameText(m_file.sliced(m_file.lastIndexOf('/') + 1)));
    multiProgressSetSubPromptForce(m_id,
        Text::BytesOfBytes(PMRStringMakeSizeString(m_copiedOfFile), PMRStringMakeSizeString(m_fileSize)));
    multiProgressSetBarOnlyMax(m_id, m_total);
    multiProgressSetBarOnlyValue(m_id, m_copied);
    if (m_filesLeft > 0)
        multiProgressSetBarOnlyNumberString(m_id, m_filesLeft);
}
