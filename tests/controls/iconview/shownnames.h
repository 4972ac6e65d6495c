/*
 * Provides the icon view tests with a real window to act on and a log to read. The view's
 * questions are answered from names, and its requests are written to told, mostly as a word and a
 * number. Tests act through click(), mouse() and changeNames(). The hooks whileRenaming and
 * whileDragging run inside the view's own calls, which lets a test interfere at that moment.
 */
#pragma once

#include "controls/iconview/iconview.h"

#include <QDrag>
#include <QMenu>
#include <QMimeData>
#include <QTest>
#include <gmock/gmock.h>

// A visible grid of names with four columns. Two rows and a part of the third are visible. It is its own data
// source and delegate, and records what it is told.
class ShownNames : public MVXIconViewDataSourceProtocol,
                   public MVXIconViewDelegateProtocol,
                   public QSRIconView {
public:
    explicit ShownNames(int count = 22)
    {
        // The names come before setDataSource(), so that the view finds its items from the start.
        for (int index = 0; index < count; ++index)
            names << QString("name %1.jpg").arg(index);
        setDataSource(this);
        setDelegate(this);
        setCanSelectItems(true);
        setCanSelectMultipleItems(true);
        setCellSize({200, 200});
        registerForDraggedTypes("test/items", {"test/keywords"});
        // With cells of 200, a width of 900 holds four columns and a height of 500 two and a half
        // rows. Many expected indexes in the tests depend on this.
        resize(900, 500);
        show();
        activateWindow();
        // Focus and key tests need an active window. ASSERT can't be used in a constructor,
        // because it returns a value.
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
        setFocus();
    }
    ~ShownNames() override
    {
        // The names and the overrides of this class are gone by the time the base view is
        // destroyed, so it must not be able to call them any more.
        setDelegate(nullptr);
        setDataSource(nullptr);
    }

    QStringList names;
    QStringList told;
    int selectionReports = 0;
    // In the order of the requests, with repetitions.
    QList<int> picturesAskedFor;
    std::function<void()> whileRenaming, whileDragging;
    std::pair<QPoint, QSize> dragged; // hot spot and size of the picture

    std::vector<int> selected() const { return selectionIndexes().rows(); }
    QPoint middleOf(int index) const { return rectForItemAtIndex(index).center(); }
    void click(int index, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(viewport(), Qt::LeftButton, modifiers, middleOf(index));
    }
    // Sends one event and returns when the view has handled it. The buttons in held default to the
    // left one, as in a drag; pass {} for a pointer that moves with nothing pressed.
    void mouse(QEvent::Type type, const QPoint &at, Qt::MouseButtons held = Qt::LeftButton)
    {
        // A move is not caused by a button, so Qt expects NoButton here.
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, at, viewport()->mapToGlobal(at), button, held, {});
        QCoreApplication::sendEvent(viewport(), &event);
    }
    // Changes the names and tells the view where its items went. The old index is looked up by
    // name: after a prepend, 5 becomes 6, and a removed item gives -1. Names must be unique, since
    // indexOf() finds the first match.
    void changeNames(const std::function<void()> &change)
    {
        const QStringList before = names;
        change();
        followItems([&](int index) { return int(names.indexOf(before[index])); });
    }

private:
    void tell(const QString &what, int number) { told << what + ' ' + QString::number(number); }

    int numberOfItemsInView() const override { return int(names.size()); }
    QString nameOfItemAtIndex(int index) const override { return names.at(index); }
    QString annotationOfItemAtIndex(int, int line) const override { return QString("line %1").arg(line); }
    QString helpTagForItem(int, int line) const override { return QString("help %1").arg(line); }
    Picture iconOfItemAtIndex(int index, const QSize &, double) override
    {
        picturesAskedFor << index;
        QPixmap pixmap(30, 20);
        pixmap.fill(Qt::red);
        return {pixmap, true};
    }
    bool canEditItemNameAtIndex(int index) const override { return index != 3; }
    EditName editNameOfItemAtIndex(int index) const override
    {
        // The number is the length without a four-letter ending such as ".jpg": 10 - 4 = 6 for
        // "name 5.jpg".
        return {names[index], int(names[index].size() - 4)};
    }
    void renameItemAtIndex(int index, const QString &name) override
    {
        // Recorded before the hook runs, so that nested calls appear after it. The names
        // themselves stay as they are.
        told << "rename " + names[index] + " to " + name;
        if (whileRenaming)
            whileRenaming();
    }
    bool canShowQuickEditForItemAtIndex(int index) const override { return index != 3; }
    // Item 1 accepts drops; item 2 passes them on to the view.
    Qt::DropAction validateDrop(const QDropEvent &, int *index) override
    {
        if (*index == 2)
            *index = -1;
        return *index == 1 || *index == -1 ? Qt::CopyAction : Qt::IgnoreAction;
    }
    bool acceptDrop(const QDropEvent &, int index) override
    {
        tell("drop on", index);
        return true;
    }
    void moveSelectionBeforeCurrentItemAtIndex(int index) override { tell("move before", index); }
    void insertItemsFromPasteBoard(const QMimeData &, int index) override { tell("insert before", index); }

    void newSelection() override { ++selectionReports; }
    int itemIndexForString(const QString &typed) const override
    {
        // Finds the first name that starts with the typed text, as the list matches the pattern
        // against whole names. The text itself is read as a pattern. Without a match the result is
        // -1.
        return int(names.indexOf(QRegularExpression(typed + ".*")));
    }
    void menuNeedsUpdate(QMenu &) override { tell("menu for", selectionIndexes().count()); }
    QMimeData *writeSelectionToPasteboard() override { return new QMimeData; }
    void cellSizeWasChanged(int width) override { tell("size", width); }
    void openItems() override { tell("open", selectionIndexes().count()); }
    void deleteSelectedItems() override { told << "delete"; }
    int deleteSelectedItemsANDOriginalFiles() override
    {
        told << "delete originals";
        return 0;
    }
    bool changeRating(int rating) override
    {
        tell("rate", rating);
        return true;
    }
    void tabKeyPressed(bool shift) override { tell("tab", shift); }
    void toggleQuickLook(bool) override { told << "quick look"; }
    void showTavQuickLook() override { told << "viewer"; }
    void showQuickEditForItemAtIndex(int index, const QPoint &) override { tell("quick edit", index); }

    // Stands in for the real drag, which would wait for the user. The drag counts as running until
    // this returns, so whileDragging can drop onto the view as its own source.
    void runDrag(QDrag &drag) override
    {
        tell("drag with picture", !drag.pixmap().isNull());
        dragged = {drag.hotSpot(), drag.pixmap().deviceIndependentSize().toSize()};
        if (whileDragging)
            whileDragging();
    }
};

// GoogleTest finds this through the type's namespace, the global one, and prints readable text in
// failures. It is inline because several test files include this header.
inline void PrintTo(const QString &text, std::ostream *out)
{
    *out << text.toStdString();
}
