/*
 * Shows one radio button for each tagging engine, with its version and number of tags below, and
 * makes the engine active that people click. The list is built in showEngines when the window
 * appears, and again when engines change while it is visible. A hidden window ignores such
 * changes, because showEvent catches up later.
 */
#include "mediatools/windows/engineselector.h"

#include "controls/dialogs/dialogparts.h"
#include "controls/settings/settingspane.h"
#include "core/base/notifications.h"
#include "core/text/countedtext.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "mediatools/windows/tagging.texts.h"

#include <QBoxLayout>
#include <QLabel>
#include <QRadioButton>
#include <QStyle>

KVAutoKeywordsSelector::KVAutoKeywordsSelector()
    : ToolWindow(keys)
    , m_column(windowColumn(this))
{
    setWindowTitle(Text::TaggingEngines());
    m_column->addWidget(smallPrint(Text::TaggingEnginesNote()));
    m_column->addStretch();
    resize(48 * fontMetrics().horizontalAdvance('0'), 14 * fontMetrics().height());
    Notifications::center().observe(Notify::TaggingEnginesChanged, this, [this] {
        if (isVisible())
            showEngines();
    });
}

void KVAutoKeywordsSelector::showEvent(QShowEvent *)
{
    showEngines();
}

static void addChoice(QVBoxLayout *column, const QSRSceneDetectorEngine::Engine &engine)
{
    // Qt would take a single ampersand as the mark of a shortcut key, so "A&B" becomes "A&&B" and
    // is shown as "A&B" again.
    auto *choice = new QRadioButton(QString(engine.name).replace('&', "&&"));
    choice->setChecked(engine.isActive);
    QObject::connect(choice, &QRadioButton::clicked, choice,
        [id = engine.id] { QSRSceneDetectorEngine::sharedController().makeActive(id); });
    constexpr CountedText tags = {Text::OneTag, Text::SeveralTags};
    const QString facts = Text::VersionAndTags(engine.version, tags(engine.numberOfTags));
    choice->setAccessibleDescription(facts);
    QWidget *note = smallPrint(facts);
    const QStyle *style = choice->style();
    note->setContentsMargins(style->pixelMetric(QStyle::PM_ExclusiveIndicatorWidth)
            + style->pixelMetric(QStyle::PM_RadioButtonLabelSpacing),
        0, 0, 10);
    column->addWidget(choice);
    column->addWidget(note);
}

void KVAutoKeywordsSelector::showEngines()
{
    const auto engines = QSRSceneDetectorEngine::sharedController().engines();
    QStringList shown;
    for (const auto &engine : engines)
        shown << engine.id;
    // Rebuilding here would delete a radio button that may still be handling its click.
    if (m_engines && shown == m_shown)
        return; // only the choice in this window has changed
    m_shown = shown;
    delete m_engines;
    m_engines = engines.isEmpty() ? new QLabel(Text::NoTaggingEngines()) : new QWidget;
    // Place 1 lies between the note at 0 and the stretch, so the list stays below the note after a
    // rebuild.
    m_column->insertWidget(1, m_engines);
    if (engines.isEmpty())
        return;
    auto *choices = new QVBoxLayout(m_engines);
    choices->setContentsMargins({});
    choices->setSpacing(2);
    for (const auto &engine : engines)
        addChoice(choices, engine);
}
