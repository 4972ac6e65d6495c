/*
 * Offers the slide show as a menu command and starts it. The command turns the chosen items into
 * slides, asks for settings in a dialog, sorts the slides in the chosen order and opens the show
 * on the dialog's screen once its first picture is decoded.
 */
#include "mediatools/windows/slideshowcommands.h"

#include "catalog/items/vextalitem.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/windowposition.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "mediatools/slideshow/slides.h"
#include "mediatools/windows/slideshow.texts.h"
#include "mediatools/windows/slideshowdialog.h"

namespace {
bool mayHaveSlides(const VextalItem &item)
{
    return item.isAlbum() || item.isCatalog() || item.isFolder() || canFullPreview(item);
}

void startSlideShow(const ItemList &slides, const SlideShowSettings &settings, QScreen *screen)
{
    constexpr double betweenLooks = 0.02;
    // At most one show started here exists, as a new one replaces the last. The pointer turns null
    // when its show is deleted elsewhere.
    static QPointer<TavSlideShow> current;
    delete current;
    const QPointer<TavSlideShow> show = current = new TavSlideShow(slides, settings, screen);
    {
        const PanelProgress progress({Text::LoadingPictures()});
        // Events handled while waiting can delete this show, so the pointer is tested again on
        // each round and before opening.
        while (show && !show->hasFirstPicture() && !progress.isCancelled())
            RunLoop::runFor(betweenLooks);
        if (progress.isCancelled())
            delete show;
    }
    if (show)
        openWhenPeopleAreHere(show, [show] { show->runTheSlideShow(); });
}

void slideShowShowGUIForItems(const ItemRequest &request)
{
    ItemList slides = slidesOf(request.items);
    if (slides.isEmpty()) {
        displayMessage(Text::NothingForSlideShow());
        return;
    }
    SlideShowDialog dialog(slides, request.window.widget);
    if (!askAbout(slides, dialog))
        return;
    const SlideShowSettings settings = dialog.takeSettings();
    sortSlides(slides, settings.order);
    startSlideShow(slides, settings, dialog.screen());
}

const ItemCommand slideShowRows[] = {
    {"runSlideShow", Text::MenuSlideShow, MenuPart::Opening, any<mayHaveSlides>, slideShowShowGUIForItems},
};
}

std::span<const ItemCommand> slideShowCommands()
{
    return slideShowRows;
}
