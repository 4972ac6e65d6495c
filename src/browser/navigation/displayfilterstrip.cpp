#include "browser/navigation/displayfilterstrip.h"

#include "browser/navigation/displayfilterpopover.h"
#include "browser/navigation/navigation.texts.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/menuchoice.h"
#include "controls/commands/popupmenus.h"
#include "controls/look/tintedicon.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/searchfield.h"
#include "core/base/format.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/pref.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"

#include <QMenu>

namespace {
using Rating = DisplayFilter::Rating;

const Pref<QString> filterText{"dpFilterName"};
const Pref<int> filterField{"kDisplayFilterNameTypePrefsKey", DisplayFilter::Name};
const Pref<QStringList> recentFilters{"recentDisplayFilters"};
constexpr int gap = 6, verticalMargin = 4;

// In the order of DisplayFilter::Field, starting with Name.
constexpr TextID fieldTitles[] = {Text::Name, Text::Comment, Text::Caption, Text::Keywords, Text::People,
    Text::Location, Text::CameraMaker, Text::CameraModel};

QString fieldTitle(int field)
{
    const size_t index = size_t(field) - DisplayFilter::Name;
    return index < std::size(fieldTitles) ? fieldTitles[index]() : Text::Filter();
}

QString ratingTitle(Rating rating, int stars)
{
    switch (rating) {
    case Rating::Any:
        break;
    case Rating::Some:
        return Text::WithRating();
    case Rating::None:
        return Text::WithoutRating();
    case Rating::Exactly:
        return ratingString(stars);
    case Rating::AtLeast:
        return "≥ " + ratingString(stars);
    }
    return Text::AllRatings();
}

QString labelTitle(int label)
{
    if (label == DisplayFilter::AnyLabel)
        return Text::AllLabels();
    if (label == DisplayFilter::SomeLabel)
        return Text::WithLabel();
    return label == 0 ? Text::None() : prefGetLabelName(label);
}
}

DisplayFilterStrip::DisplayFilterStrip(
    const QString &saveName, std::function<void()> changed, QWidget *parent)
    : KVColorView(&KVAppearance::secondaryBackgroundColor, parent)
    , m_saveName(saveName)
    , m_changed(std::move(changed))
    , m_text(new SearchField(Text::FilterItemsShown(), recentFilters, this))
    , m_options(new KVColorButton({}, Text::FilterByKindAndAttributes(), this))
    , m_ratings(new VXPopupButton({}, Text::FilterByRating(), this))
    , m_labels(new VXPopupButton({}, Text::FilterByLabel(), this))
{
    m_options->setObjectName("displayFilterOptionsButton");
    m_ratings->setObjectName("ratingsPopup");
    m_labels->setObjectName("labelsPopup");
    m_filter.settings = DisplayFilterSettings::fromPreferences(saveName);
    prepareTextField();
    connect(m_options, &QToolButton::clicked, this, &DisplayFilterStrip::togglePopover);
    connect(m_ratings->menu(), &QMenu::aboutToShow, this, &DisplayFilterStrip::fillRatings);
    connect(m_labels->menu(), &QMenu::aboutToShow, this, &DisplayFilterStrip::fillLabels);
    Notifications::center().observe(Notify::LabelsChanged, this, [this] { showFilter(); });
    Notifications::center().observe(Notify::Quitting, this, [this] { saveText(); });
    showFilter();
}

DisplayFilterStrip::~DisplayFilterStrip()
{
    saveText();
}

void DisplayFilterStrip::prepareTextField()
{
    m_filter.field = filterField.get();
    m_filter.text = filterText.get();
    m_text->setObjectName("nameFilterField");
    m_text->setImage("filter");
    m_text->setText(m_filter.text);
    m_text->setOptions([this](QMenu *menu) { addFields(menu); });
    connect(m_text, &QLineEdit::textChanged, this, [this](const QString &text) {
        if (std::exchange(m_filter.text, text) != text)
            m_changed();
    });
}

void DisplayFilterStrip::saveText() const
{
    filterText.set((m_isOfResults ? m_waitingFilter : m_filter).text);
}

void DisplayFilterStrip::addFields(QMenu *menu)
{
    for (int field = DisplayFilter::Name; field <= DisplayFilter::CameraModel; ++field) {
        addChoice(menu, fieldTitle(field), field == m_filter.field, [this, field] {
            m_filter.field = field;
            if (!m_isOfResults)
                filterField.set(field);
            filterHasChanged();
        });
    }
}

void DisplayFilterStrip::fillRatings()
{
    constexpr int mostStars = 5;
    QMenu *menu = m_ratings->menu();
    const auto add = [&](Rating rating, int stars) {
        const bool isChosen = rating == m_filter.rating && stars == m_filter.stars;
        addChoice(menu, ratingTitle(rating, stars), isChosen, [this, rating, stars] {
            m_filter.rating = rating;
            m_filter.stars = stars;
            filterHasChanged();
        });
    };
    menu->clear();
    for (const Rating rating : {Rating::Any, Rating::Some, Rating::None})
        add(rating, 0);
    menu->addSeparator();
    for (int stars = 1; stars <= mostStars; ++stars)
        add(Rating::Exactly, stars);
    menu->addSeparator();
    for (int stars = 1; stars < mostStars; ++stars)
        add(Rating::AtLeast, stars);
}

void DisplayFilterStrip::fillLabels()
{
    constexpr int lastLabel = 15;
    QMenu *menu = m_labels->menu();
    const auto add = [&](int label) {
        return addChoice(menu, labelTitle(label), label == m_filter.label, [this, label] {
            m_filter.label = label;
            filterHasChanged();
        });
    };
    menu->clear();
    add(DisplayFilter::AnyLabel);
    add(DisplayFilter::SomeLabel);
    add(0);
    menu->addSeparator();
    for (int label = 1; label <= lastLabel; ++label)
        add(label)->setIcon(imageFromColor(VXPrefsManager::singleton().labelColorForIndex(label)));
}

void DisplayFilterStrip::togglePopover()
{
    if (m_popover && m_popover->isVisible()) {
        m_popover->close();
        return;
    }
    m_popover = TavDisplayFilterViewController::showdisplayFilterSettings(m_options, m_filter.settings,
        [this](const DisplayFilterSettings &settings) { setSettings(settings); });
    connect(m_popover, &QObject::destroyed, m_options, qOverload<>(&QWidget::update));
}

void DisplayFilterStrip::setSettings(const DisplayFilterSettings &settings)
{
    m_filter.settings = settings;
    if (!m_isOfResults)
        settings.writeToPreferences(m_saveName);
    filterHasChanged();
}

// This is not a focus proxy, because Tab would then return here from the next controls.
void DisplayFilterStrip::focusText()
{
    m_text->setFocus(Qt::ShortcutFocusReason);
}

void DisplayFilterStrip::reset()
{
    if (m_popover)
        m_popover->close();
    m_text->clear();
    m_filter = {.field = m_filter.field, .settings = m_filter.settings};
    m_filter.settings.setToDefault();
    setSettings(m_filter.settings);
}

void DisplayFilterStrip::setIsOfResults(bool isOfResults)
{
    if (std::exchange(m_isOfResults, isOfResults) != isOfResults)
        takeFilter(std::exchange(m_waitingFilter, m_filter));
}

void DisplayFilterStrip::beginResults()
{
    if (m_isOfResults)
        takeFilter({});
    else
        m_waitingFilter = {};
}

void DisplayFilterStrip::takeFilter(const DisplayFilter &filter)
{
    if (m_popover)
        m_popover->close();
    m_filter = filter;
    if (m_filter.text.isEmpty())
        m_filter.field = filterField.get();
    m_text->setText(m_filter.text);
    showFilter();
}

void DisplayFilterStrip::filterHasChanged()
{
    showFilter();
    m_changed();
}

void DisplayFilterStrip::showFilter()
{
    const QString title = Text::KindsAndMore();
    m_text->setPlaceholderText(fieldTitle(m_filter.field));
    m_options->setText(m_filter.settings.showsAll() ? title : formatText("%@ ✓", {title}));
    m_ratings->setText(ratingTitle(m_filter.rating, m_filter.stars));
    m_labels->setText(labelTitle(m_filter.label));
    layOut();
}

QSize DisplayFilterStrip::sizeHint() const
{
    return {0, m_text->sizeHint().height() + 2 * verticalMargin};
}

void DisplayFilterStrip::resizeEvent(QResizeEvent *)
{
    layOut();
}

// If the titles don't fit, buttons that filter nothing show only an icon, starting on the right. The others
// keep showing what they filter by.
void DisplayFilterStrip::layOut()
{
    constexpr int shortestText = 90, longestText = 260;
    const struct {
        KVColorButton *button;
        const char *drawing;
        bool filters;
    } parts[] = {
        {m_labels, "FilterLabel", m_filter.label != DisplayFilter::AnyLabel},
        {m_ratings, "FilterRating", m_filter.rating != Rating::Any},
        {m_options, "gear", !m_filter.settings.showsAll()},
    };
    const int room = width() - 5 * gap;
    const auto buttonsWidth = [this] {
        return m_options->sizeHint().width() + m_ratings->sizeHint().width() + m_labels->sizeHint().width();
    };
    for (const auto &part : parts)
        part.button->setIcon({});
    for (const auto &[button, drawing, filters] : parts) {
        if (!filters && shortestText + buttonsWidth() > room)
            button->setIcon(tintedIcon(drawing));
    }
    int right = 0;
    const auto place = [&](QWidget *control, int controlWidth) {
        control->setGeometry(right + gap, verticalMargin, controlWidth, height() - 2 * verticalMargin);
        right += gap + controlWidth;
    };
    place(m_text, qBound(shortestText, room - buttonsWidth(), longestText));
    const double share = qBound(0.0, double(room - shortestText) / buttonsWidth(), 1.0);
    for (QWidget *button : std::initializer_list<QWidget *>{m_options, m_ratings, m_labels})
        place(button, int(button->sizeHint().width() * share));
}
