#pragma once

#include <QListWidget>

namespace platform {
struct Volume;
}

bool canBeEjected(const platform::Volume &volume); // false for volumes that are hidden from people
QIcon iconOfVolume(const platform::Volume &volume);

// A list of the mounted volumes, without those that are hidden from people. It is updated automatically.
class CVolumeMenu : public QListWidget {
    Q_OBJECT
public:
    enum class Mode {
        AllVolumes,
        OnlyEjectables, // includes empty disc drives, which ejecting opens; one row is always selected
    };

    explicit CVolumeMenu(Mode mode = Mode::AllVolumes, QWidget *parent = nullptr);

    QStringList selectedPaths() const; // mount paths, in the order of the list
    bool canEjectSelection() const;
    void doEject();

protected:
    void changeEvent(QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void setupVolumeList();
    void addDiskBurners();

    const Mode m_mode;
};
