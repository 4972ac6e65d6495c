/*
 * Lays a panel with a player and its bar over a view and removes it when playing ends.
 * setupPlayerForView() removes the previous panel and creates a new one, whose constructor
 * arranges the widgets and starts the player. Because the view can delete the panel at any time,
 * the other methods check the guarded pointer first. Saving a frame takes several steps: the
 * player pauses and writes a temporary file, and its answer leads to reading that file and asking
 * where to save it.
 */
#include "controls/players/avplayer.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/savedialog.h"
#include "controls/players/filmbar.h"
#include "controls/players/mediaplayer.h"
#include "controls/players/players.texts.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"
#include "metadata/client/moviegenerators.h"
#include "metadata/client/movieprefs.h"

#include <QContextMenuEvent>
#include <QFileInfo>
#include <QMenu>
#include <QStandardPaths>
#include <QVBoxLayout>

// Shows the video with its control bar below, on top of the view that it belongs to. A song has no video and
// no commands.
class KVAVPlayer::Panel : public QWidget {
public:
    Panel(QWidget *view, const QString &path, const ItemRef &film);

    MediaPlayer &player() { return m_player; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override
    {
        if (m_commands)
            m_commands->popup(event->globalPos());
    }

private:
    void coverView();
    void followFocus(const QWidget &bar);
    void offerToConvert(const ItemRef &film);
    void saveFrameMenuItemHit();
    void saveAs(const QString &name, const QByteArray &picture);

    const QString m_path;
    const bool m_isSong;
    QMenu *m_commands = nullptr;
    MediaPlayer m_player;
};

KVAVPlayer::Panel::Panel(QWidget *view, const QString &path, const ItemRef &item)
    : QWidget(view)
    , m_path(path)
    , m_isSong(item->isSong())
{
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Base);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    QWidget *screen = nullptr;
    if (!m_isSong) {
        m_commands = new QMenu(this);
        m_commands->addAction(Text::MenuSaveFrame(), this, &Panel::saveFrameMenuItemHit);
        offerToConvert(item);
        screen = new QWidget(this);
        // The player gets the native window of this widget. Without the attribute, Qt would give
        // its ancestors native windows as well.
        screen->setAttribute(Qt::WA_DontCreateNativeAncestors);
        column->addWidget(screen, 1);
    }
    auto *bar = new FilmBar(m_player, m_commands, this);
    column->addWidget(bar);

    view->installEventFilter(this);
    // Needs the bar in the layout, because for a song the height comes from sizeHint().
    coverView();
    show();
    followFocus(*bar);
    if (m_isSong)
        m_player.playSong(path, FilmBar::storedVolume());
    else
        m_player.playFilm(path, screen, FilmBar::storedVolume());
}

// For a song or a video with its own window, the picture stays visible.
void KVAVPlayer::Panel::coverView()
{
    QRect place = parentWidget()->rect();
    if (m_isSong || !MediaPlayer::canEmbed()) {
        // bottom() is the last row inside the rectangle, hence the 1. In a view of height 400, a
        // bar of height 30 starts at 399 + 1 - 30 = 370. The margin then keeps the picture out of
        // these 30 points.
        place.setTop(place.bottom() + 1 - sizeHint().height());
        parentWidget()->setContentsMargins(0, 0, 0, place.height());
    }
    setGeometry(place);
}

void KVAVPlayer::Panel::offerToConvert(const ItemRef &film)
{
    const ItemCommand *const command = itemCommandNamed("convertVideo");
    if (!command || !command->applies({.items = {film}}))
        return;
    m_commands->addAction(Text::MenuConvertPlayedVideo(), this, [=, this] {
        m_player.pause();
        command->run({.items = {film}, .window = {.widget = window()}});
    });
}

// Tab moves from the control that started the video directly to the control bar, not through the whole window
// first.
void KVAVPlayer::Panel::followFocus(const QWidget &bar)
{
    QWidget *before = window()->focusWidget();
    for (QWidget *control : bar.findChildren<QWidget *>()) {
        // If nothing has the focus, the order stays as it is. Otherwise each control that Tab can
        // reach is put behind the one before it.
        if (!before || !(control->focusPolicy() & Qt::TabFocus))
            continue;
        setTabOrder(before, control);
        before = control;
    }
}

bool KVAVPlayer::Panel::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        coverView();
    // The view still has to handle the event itself.
    return false;
}

// Saves the current frame where people choose.
void KVAVPlayer::Panel::saveFrameMenuItemHit()
{
    m_player.pause();
    const auto folder = std::make_shared<TemporaryFolder>();
    // This function holds the folder too, and the callback holds a copy of the function, so the
    // folder exists until the picture has been read.
    const auto picture = [folder] { return folder->path() + "/frame.jpg"; };
    m_player.saveFrame(picture(), [this, picture](bool isSaved, double position) {
        QByteArray content;
        const int error = isSaved ? int(feLoadFile(picture(), &content)) : int(Result::Failed);
        if (error)
            return ioErrorNameRef(Text::ToSaveFrame, error, QFileInfo(m_path).fileName());
        // For "beach.mov" at 1:02:03, this suggests "beach (1.02.03)".
        saveAs(QFileInfo(m_path).completeBaseName() + " (" + stringForCMTime(position) + ')', content);
    });
}

void KVAVPlayer::Panel::saveAs(const QString &name, const QByteArray &picture)
{
    const QString path = askWhereToSave(window(),
        {.title = Text::SaveFrameTitle(),
            .folder = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation),
            .name = name,
            .suffix = "jpg",
            .kind = "JPEG"});
    if (path.isNull())
        return;
    if (const Result error = feSaveFile(path, picture))
        ioErrorNameRef(Text::ToSaveFrame, error, QFileInfo(path).fileName());
}

KVAVPlayer::~KVAVPlayer()
{
    removePlayer();
}

bool KVAVPlayer::canPlayFile(const VextalItem &item)
{
    if (item.itemIsFolder())
        return false;
    const QString name = item.fileName();
    for (const char *suffix :
        {".mov", ".mp4", ".m4v", ".avi", ".mts", ".m2ts", ".m2v", ".mpg", ".mpeg", ".ts"}) {
        if (PMRStringEndsWith(name, suffix, false))
            return true;
    }
    // This depends on a setting, so the answer for the same item can change while the program
    // runs.
    return Prefs::tryToPlayMXF.get() && PMRStringEndsWith(name, ".mxf", false);
}

Result KVAVPlayer::setupPlayerForView(QWidget *view, const ItemRef &item)
{
    removePlayer();
    // Getting the path may ask people to insert a medium. If the view is deleted meanwhile, this
    // pointer becomes null.
    const QPointer<QWidget> place = view;
    const QString path = item->POSIXPath();
    if (path.isEmpty() || !place)
        return Result::Missing;
    // A video in the gallery pauses when people open Quick Look on top of it.
    static QPointer<Panel> lastStarted;
    // The variable is shared by all objects of this class, so starting a video here also pauses
    // one that another object plays.
    if (lastStarted)
        lastStarted->player().pause();
    lastStarted = m_panel = new Panel(view, path, item);
    const QString name = '\'' + item->name() + '\'';
    // The connection ends with the panel, and the destructor deletes the panel, so `this` still
    // exists when the function is called.
    QObject::connect(&m_panel->player(), &MediaPlayer::ended, m_panel, [this, name](TextID reason) {
        const QString film = name; // a copy, because the panel deletes the original
        // Comes before the message, so that the picture is visible again behind an alert and
        // isSetUp() is already false when couldNotPlay is called.
        removePlayer();
        // There is no reason if people closed the window of the player themselves; then nothing is
        // reported.
        if (reason && couldNotPlay)
            couldNotPlay(reason());
        else if (reason)
            runAlert({Text::CannotBePlayed(film), reason(), {}, AlertStyle::Critical});
    });
    return Result::Ok;
}

bool KVAVPlayer::isSetUp() const
{
    return m_panel != nullptr;
}

void KVAVPlayer::removePlayer()
{
    // Gives back the room that coverView() took for the bar of a song. The view is reached through
    // the panel, so this must come before the deletion.
    if (m_panel)
        m_panel->parentWidget()->setContentsMargins({});
    // Sets the guarded pointer to null, so a second call does nothing.
    delete m_panel;
}

void KVAVPlayer::playPause()
{
    if (m_panel)
        m_panel->player().playPause();
}

void KVAVPlayer::increaseVolume()
{
    // Works without a panel too, because it changes the stored volume, which the bars follow.
    FilmBar::stepVolume(true);
}

void KVAVPlayer::lowerVolume()
{
    FilmBar::stepVolume(false);
}

QString KVAVPlayer::stringForCMTime(double seconds)
{
    return movieTimeText(seconds).replace(':', '.');
}
