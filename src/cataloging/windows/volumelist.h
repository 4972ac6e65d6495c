#pragma once

#include <QListWidget>

// The mounted volumes that people know, as they come and go.
class VolumeList : public QListWidget {
public:
    explicit VolumeList(QWidget *parent = nullptr);

    QStringList selectedPaths() const; // mount paths, in the order of the list
    bool canEjectSelection() const;

protected:
    void focusInEvent(QFocusEvent *event) override;

private:
    void refill();
};
