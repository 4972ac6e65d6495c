/*
 * Collects what goes wrong while several threads write a gallery, and shows it at the end. An
 * error of the volume sets m_mustStop, which the export checks between its steps, while other
 * errors are only counted. The mutex guards names and counts during the export. The paths of
 * showAs and the results in tell are read without it, so showAs must come before the threads start
 * and tell after they have finished.
 */
#include "export/gallery/galleryfailures.h"

#include "catalog/items/items.texts.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "export/gallery/gallery.texts.h"
#include "export/photos/photos.texts.h"

#include <algorithm>
#include <cerrno>

// True if the volume is full or gone. Other errors concern only one name or one picture.
static bool isOfVolume(int error)
{
    // ENOENT is included because the export creates each folder before it writes there, so a
    // missing path means that the place has gone.
    constexpr int errors[] = {ENOSPC, EDQUOT, EROFS, EIO, ENODEV, ENOENT};
    return std::ranges::find(errors, error) != std::end(errors);
}

QString GalleryFailures::Names::text() const
{
    // Five failures give the first name and "4 more", in the words of the current language.
    return count == 1 ? first
        : count == 2  ? Text::AndOneMoreFailure(first)
                      : Text::AndMoreFailures(first, count - 1);
}

void GalleryFailures::showAs(const QString &hidden, const QString &path)
{
    m_hidden = hidden;
    m_shown = path;
}

QString GalleryFailures::shown(const QString &path) const
{
    // Replaces in a copy, because QString::replace changes the string itself.
    return QString(path).replace(m_hidden, m_shown);
}

void GalleryFailures::add(int error, const QString &path)
{
    const std::lock_guard lock(m_mutex);
    // The first error is kept unless one of the volume follows. If a.jpg fails for its name and
    // then b.jpg because the volume is full, the count is 2 and the message names b.jpg.
    if (m_failed.count++ == 0 || isOfVolume(error)) {
        m_error = error;
        m_failed.first = shown(path);
    }
}

void GalleryFailures::addOrStop(int error, const QString &path)
{
    // exchange returns the old value, so only the first thread to meet an error of the volume
    // records it. Other errors don't touch the flag.
    if (isOfVolume(error) && m_mustStop.exchange(true))
        return; // other threads fail for the same reason
    add(error, path);
}

void GalleryFailures::addUnwritten(int error, const QString &path)
{
    TavForceLog(withReason(formatText("web gallery: cannot write %@ (%i)", {shown(path), error}), error));
    addOrStop(error, path);
}

void GalleryFailures::addMissingFolder(const std::error_code &error, const QString &path)
{
    const QString reason = shown(path) + ": " + QString::fromLocal8Bit(error.message().c_str());
    TavForceLog(formatText("HTML template: Cannot create folder: %@", {reason}));
    addOrStop(fileResult(error.value()), path);
}

void GalleryFailures::addWithoutPreset(int error, const QString &path)
{
    TavForceLog(withReason(formatText("web gallery: no XMP preset in %@ (%i)", {shown(path), error}), error));
    // Never stops the export, unlike addOrStop, because the picture itself can still be saved.
    add(error, path);
}

void GalleryFailures::addUnreadAsset(const QString &path)
{
    TavForceLog(formatText("web gallery: cannot read %@ of the template", {path}));
    add(Result::EndOfFile, path); // "damaged or incomplete"
}

void GalleryFailures::addDamaged(const QString &name)
{
    const std::lock_guard lock(m_mutex);
    m_damaged << FileNote{name};
}

void GalleryFailures::addUnreadable(const QString &name)
{
    TavForceLog(formatText("web gallery: %@ cannot be read", {name}));
    const std::lock_guard lock(m_mutex);
    if (m_unreadable.count++ == 0)
        m_unreadable.first = name;
}

void GalleryFailures::tell() const
{
    // Shows up to three messages, one for each kind of trouble.
    if (m_failed.count > 0)
        ioErrorNameRef(Text::ToWriteGallery, m_error, m_failed.text());
    if (m_unreadable.count > 0)
        displayMessageAndInformation(Text::UnreadableOriginals(), m_unreadable.text());
    tellAboutFiles(m_damaged, Text::DamagedPhotoExported, Text::DamagedPhotosExported);
}
