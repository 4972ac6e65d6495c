#include "export/gallery/galleryfailures.h"

#include "catalog/items/items.texts.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "export/gallery/gallery.texts.h"

void GalleryFailures::add(int error, const QString &path)
{
    const std::lock_guard lock(m_mutex);
    if (m_error != Result::Ok)
        return;
    m_error = error;
    m_path = path;
}

void GalleryFailures::addUnreadable(const QString &name)
{
    TavForceLog(formatText("web gallery: %@ cannot be decoded", {name}));
    const std::lock_guard lock(m_mutex);
    if (m_unreadable++ == 0)
        m_firstUnreadable = name;
}

void GalleryFailures::tell() const
{
    if (m_error != Result::Ok)
        ioErrorNameRef(Text::ToWriteGallery, m_error, m_path);
    else if (m_unreadable > 0)
        displayMessageAndInformation(Text::UnreadableOriginals(),
            m_unreadable == 1       ? m_firstUnreadable
                : m_unreadable == 2 ? Text::AndOneMoreFailure(m_firstUnreadable)
                                    : Text::AndMoreFailures(m_firstUnreadable, m_unreadable - 1));
}
