/*
 * Adds menu commands for songs and movies to the rows of an item: new names made from audio tags,
 * a tag editor, web searches and a rating lookup. addMediaCommands() decides by the row's tag and
 * the item's kind, and leaves the name row to addNameCommands(). The menu entries copy what they
 * need, because they run after these functions have returned. Addresses are put together, and the
 * tag editor is looked for, when an entry is chosen.
 */
#include "inspector/editing/mediacommands.h"

#include "catalog/items/filefinder.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/id3record.h"
#include "controls/commands/itemmenus.h"
#include "controls/commands/itemwindows.h"
#include "controls/displays/transparentnotification.h"
#include "core/feedback/alerts.h"
#include "core/feedback/webpage.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "core/text/stringutils.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/sections/inspectorrows.h"
#include "online/services/webscraper.h"
#include "platform/desktop/applications.h"

#include <QApplication>
#include <QMenu>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QUrl>

using Tag = VXInspectorFieldTag;

// A desktop entry by name or path. If it's empty, the first known tag editor that is installed is used.
static const Pref<QString> tagEditor{"audioTagEditor", QString()};

// Each word is encoded by itself, so a plus inside a word becomes %2B and can't be mistaken for
// the plus between words. "Salt  & Sea" gives the base followed by "Salt+%26+Sea"; without words,
// the base is returned alone.
QString webSearchAddress(const QString &base, const QString &words)
{
    static const QRegularExpression blanks("\\s+");
    QStringList encoded;
    for (const QString &word : words.split(blanks, Qt::SkipEmptyParts))
        encoded << QString::fromLatin1(QUrl::toPercentEncoding(word));
    return base + encoded.join('+');
}

// The title is required; the other tags each add names if they are there. Title "Blue", track 3,
// artist "Ann" and album "Sky" of "x.mp3" give "Blue.mp3", "03 - Blue.mp3", "Ann - Blue.mp3", "Sky
// - Blue.mp3" and "Ann - Sky - Blue.mp3".
QStringList fileNamesOfSong(const VextalItem &song)
{
    const QString title = song.ID3Tag(Id3Text::Title), artist = song.ID3Tag(Id3Text::Artist),
                  album = song.ID3Tag(Id3Text::Album);
    if (title.isEmpty())
        return {};
    const int track = song.ID3Tag(Id3Text::Track).toInt();
    QStringList names{title};
    // The title is inserted last, so a percent sign with a digit in it isn't taken for a
    // placeholder.
    if (track > 0)
        names << QString("%1 - %2").arg(track, 2, 10, QChar('0')).arg(title);
    if (!artist.isEmpty())
        names << artist + " - " + title;
    if (!album.isEmpty())
        names << album + " - " + title;
    if (!artist.isEmpty() && !album.isEmpty())
        names << artist + " - " + album + " - " + title;
    const QString name = song.fileName();
    const qsizetype dot = name.lastIndexOf('.');
    for (QString &made : names) {
        // The extension is added before the check, so the check sees the whole name. A file
        // without a dot gets no extension.
        made += dot < 0 ? QString() : name.sliced(dot);
        feCheckFileNameRef(made);
    }
    return names;
}

namespace {
constexpr double secondsToRead = 6;

void addWebSearch(QMenu &menu, const QString &title, const QString &base, const QString &words)
{
    addNamedEntry(menu, title, [=] { openWebPage(webSearchAddress(base, words)); });
}

std::optional<platform::Application> installedTagEditor()
{
    QStringList entries{"org.kde.kid3-qt.desktop", "org.kde.kid3.desktop", "kid3-qt.desktop", "kid3.desktop",
        "org.gnome.EasyTAG.desktop", "easytag.desktop", "puddletag.desktop"};
    // The chosen editor is merely tried first: if it can't be found, the known ones follow.
    if (const QString chosen = tagEditor.get(); !chosen.isEmpty())
        entries.prepend(chosen);
    for (const QString &entry : std::as_const(entries)) {
        // A path is used as it is, and a name is looked up among the installed desktop entries. An
        // entry that isn't found gives an empty path and is passed over.
        const QString path = entry.startsWith('/')
            ? entry
            : QStandardPaths::locate(QStandardPaths::ApplicationsLocation, entry);
        if (const auto application = path.isEmpty() ? std::nullopt : platform::applicationAt(path))
            return application;
    }
    return {};
}

void editID3Tags(const VextalItem &song)
{
    const QString path = song.POSIXPath();
    const auto editor = installedTagEditor();
    // A missing editor is told even if the song has no path. With an editor but no path, nothing
    // happens.
    if (!editor)
        displayMessageAndInformation(Text::NoTagEditor(), Text::InstallTagEditor());
    else if (!path.isEmpty())
        platform::launch(*editor, {path});
}

void lookUpRating(const QString &fileName)
{
    // Without a dot, the position is -1, for which left() returns the whole name.
    const qsizetype dot = fileName.lastIndexOf('.');
    TavWebScraper::findIMDBRatingForVideoFilename(fileName.left(dot), qApp, [](const QString &line) {
        // The window is looked up when the answer arrives, since another one may be in front by
        // then. Without a window, the line isn't shown.
        if (QWidget *front = ask<ItemWindows>()->frontmostWindow())
            TavTransparentNotification::showTransparentNotification(line, front, secondsToRead);
    });
}

void addNameCommands(QMenu &menu, const ItemRef &item)
{
    for (const QString &name : item->isSong() && item->hasID3() ? fileNamesOfSong(*item) : QStringList()) {
        // The name that the item already has isn't offered again.
        if (name != item->name() && item->isEditable())
            addNamedEntry(menu, Text::RenameTo() + "  " + name, [=] { renameAndTell(*item, name, true); });
    }
    if (!item->isMovie())
        return;
    // webSearchAddress() splits at blanks and would encode a plus, so the pluses are turned back
    // into blanks first.
    const QString words = webSearchStringWithBaseURL(item->name(), {}).replace('+', ' ');
    addWebSearch(menu, Text::SearchIMDb(), "https://www.imdb.com/search/title/?title=", words);
    addWebSearch(menu, Text::SearchMovieDatabase(), "https://www.themoviedb.org/search?query=", words);
    addWebSearch(
        menu, Text::SearchWikipedia(), "https://en.wikipedia.org/wiki/Special:Search?search=", words);
    if (TavWebScraper::hasKey())
        addNamedEntry(menu, Text::LookUpRating(), [name = item->name()] { lookUpRating(name); });
}
}

void addMediaCommands(QMenu &menu, const ItemRef &item, const InspectorRow &row)
{
    constexpr Tag ofSongs[] = {Tag::SongTitle, Tag::Album, Tag::Artist, Tag::Genre, Tag::Composer, Tag::Year};
    const bool isSongTag = std::ranges::find(ofSongs, row.tag) != std::end(ofSongs);
    if (row.tag == Tag::Name)
        addNameCommands(menu, item);
    if (!item->isSong() || !(isSongTag || row.tag == Tag::Name))
        return;
    menu.addSeparator();
    // The editor is started with a path, so a file inside an archive can't be handed to it.
    if (hasFileToRead(*item) && !item->fileIsInsideArchive())
        addNamedEntry(menu, Text::EditAudioTags(), [item] { editID3Tags(*item); });
    // The search takes the row's text, which for a year would say nothing about the song.
    if (isSongTag && row.tag != Tag::Year)
        addWebSearch(menu, Text::SearchBandcamp(row.text), "https://bandcamp.com/search?q=", row.text);
}
