/*
 * Puts a box with white text in the middle of a view, keeps it centered when the view is resized,
 * and deletes it after a fade. The one box on screen is held in a static pointer, which showing a
 * new box or hiding reads to delete the old one.
 */
#include "controls/displays/transparentnotification.h"

#include "controls/look/announcement.h"
#include "core/base/runloop.h"
#include "core/text/safetexts.h"

#include <QEvent>
#include <QGraphicsOpacityEffect>
#include <QLabel>
#include <QPointer>
#include <QPropertyAnimation>
#include <QVBoxLayout>

// Becomes null by itself when the box is deleted, whether after its fade or along with its view.
static QPointer<TavTransparentNotification> shownNotification;

TavTransparentNotification *TavTransparentNotification::showTransparentNotification(
    const QString &text, QWidget *centeredAbove, double fadeOutAfter)
{
    if (text.isEmpty())
        return nullptr;
    hideTransparentNotificationNow();
    auto *box = new TavTransparentNotification(text, centeredAbove);
    shownNotification = box;
    box->show();
    tellScreenReaders(*centeredAbove->window(), text);
    const auto fade = [box] { box->fadeOut(); };
    if (fadeOutAfter > 0)
        RunLoop::after(fadeOutAfter, box, fade, RunLoop::During::Always);
    return box;
}

void TavTransparentNotification::hideTransparentNotificationNow()
{
    // Deletes at once, without a fade. If no box is shown, the pointer is null and nothing
    // happens.
    delete shownNotification.data();
}

TavTransparentNotification::TavTransparentNotification(const QString &text, QWidget *view)
    : TavColorRoundView(view)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    auto *label = new QLabel(shownSentence(text));
    label->setTextFormat(Qt::PlainText);
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    QPalette white;
    white.setColor(QPalette::WindowText, Qt::white);
    label->setPalette(white);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(20, 20, 20, 20);
    layout->addWidget(label);
    view->installEventFilter(this);
    center();
}

void TavTransparentNotification::center()
{
    const QSize view = parentWidget()->size();
    // The height follows from the wrapped text at this width. In a view of 1000 by 600, a box 80
    // high goes to 360, 260.
    const int wide = qMin(280, view.width()), high = heightForWidth(wide);
    setGeometry((view.width() - wide) / 2, (view.height() - high) / 2, wide, high);
}

bool TavTransparentNotification::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        center();
    // Only watches; the view still gets the event.
    return false;
}

void TavTransparentNotification::fadeOut()
{
    constexpr int milliseconds = 1800;
    // Uses an effect because window opacity works for top-level windows only, and this is a child
    // widget.
    auto *effect = new QGraphicsOpacityEffect(this);
    setGraphicsEffect(effect);
    auto *fade = new QPropertyAnimation(effect, "opacity", this);
    fade->setDuration(milliseconds);
    fade->setStartValue(1.0);
    fade->setEndValue(0.0);
    // The box stays a child of the view until the animation ends, and then goes together with the
    // effect and the animation.
    connect(fade, &QAbstractAnimation::finished, this, &QObject::deleteLater);
    fade->start();
}
