/*
 * Fills and reads pop-up menus, above all the one for labels. Its rows are "None", a separator and
 * then the labels, so label numbers and row numbers differ; indexOfLabel() and
 * getLabelValueFromMenu() convert between them. The check marks come from a set of bits in which
 * bit 0 stands for items without a label.
 */
#include "controls/commands/popupmenus.h"

#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/commands/commands.texts.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"

#include <QComboBox>
#include <QGuiApplication>
#include <QPainter>
#include <bit>

static constexpr int lastLabel = 15;

// Row 1 is the separator, so label 1 is in row 2 and label 15 in row 16. Zero and negative labels
// give row 0, "None".
static int indexOfLabel(int label)
{
    return label < 1 ? 0 : label + 1;
}

QIcon imageFromColor(const QColor &color, const QSize &size)
{
    if (!color.isValid())
        return {};
    const double scale = qGuiApp->devicePixelRatio();
    // At a scale of 2, an icon of 16 x 10 gets 32 x 20 pixels, but the painter still draws in
    // units of 16 x 10.
    QPixmap image(size * scale);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::black, 0.5, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.setBrush(color);
    painter.drawRect(QRectF(QPointF(), size).adjusted(1, 1, -1, -1));
    painter.end();
    return image;
}

// Changes rows in place, so they must exist already. The selected row stays selected.
static void updateLabelMenu(QComboBox *button)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    for (int label = 1; label <= lastLabel; ++label) {
        button->setItemText(indexOfLabel(label), preferences.getLabelName(label));
        button->setItemIcon(indexOfLabel(label), imageFromColor(preferences.labelColorForIndex(label)));
    }
}

void setupLabelMenuForButton(QComboBox *button)
{
    button->clear();
    button->addItem(Text::None());
    button->insertSeparator(1);
    button->addItems(QStringList(lastLabel, QString()));
    updateLabelMenu(button);
    Notifications &center = Notifications::center();
    // A button can be set up again. Without this, it would then have two observers.
    center.remove(button, Notify::LabelsChanged);
    center.observe(Notify::LabelsChanged, button, [button] { updateLabelMenu(button); });
}

int getLabelValueFromMenu(const QComboBox *button)
{
    // The reverse of indexOfLabel(): row 4 gives label 3. "None", the separator and no selection
    // (-1) all give 0.
    return qMax(0, button->currentIndex() - 1);
}

void setLabelValueToMenu(QComboBox *button, int label)
{
    button->setCurrentIndex(indexOfLabel(label));
}

int setLabelMenuFromMultipleItems(QComboBox *button, const ItemList &items)
{
    const ManyItemReads reads;
    quint16 labels = 0;
    for (const ItemRef &item : items) {
        // Labels outside 0 to 15 have no bit and are skipped. Items with labels 2 and 5 give 4 +
        // 32 = 36.
        if (const int label = item->currentLabelIndex(); label >= 0 && label <= lastLabel)
            labels |= quint16(1 << label);
    }
    return markLabels(button, labels);
}

int markLabels(QComboBox *button, quint16 labels)
{
    // A single bit means that all items agree. The value 36 has two, so labels 2 and 5 are checked
    // partially, and the result is row 3, that of label 2. An unlabeled item beside a labeled one
    // also counts as a difference.
    const Qt::CheckState mark = std::popcount(labels) < 2 ? Qt::Checked : Qt::PartiallyChecked;
    int lowest = 0;
    // Counts down, so the last label stored is the lowest. Label 0 isn't stored, but without other
    // labels the result is its row anyway.
    for (int label = lastLabel; label >= 0; --label) {
        const bool isPresent = labels & 1 << label;
        button->setItemData(indexOfLabel(label), isPresent ? mark : Qt::Unchecked, Qt::CheckStateRole);
        if (isPresent && label > 0)
            lowest = label;
    }
    return indexOfLabel(lowest);
}

void setupDepthPopup(QComboBox *button, int index)
{
    button->clear();
    for (quint32 depth = 0; depth < Text::FolderDepths.size(); ++depth)
        button->addItem(Text::FolderDepths[depth]);
    button->setCurrentIndex(index);
}

QComboBox *popUpOf(std::initializer_list<TextID> titles, int current)
{
    auto *popUp = new QComboBox;
    for (const TextID title : titles)
        popUp->addItem(title());
    popUp->setCurrentIndex(current);
    return popUp;
}

// Expects the titles to be sorted already. A title equal to an existing one goes after it.
void addItemWithTitleAndSort(QComboBox *button, const QString &title)
{
    int index = 0;
    while (index < button->count() && button->itemText(index) <= title)
        ++index;
    button->insertItem(index, title);
}

void safeSelectItemAtIndex(QComboBox *button, int index)
{
    button->setCurrentIndex(index >= 0 && index < button->count() ? index : 0);
}
