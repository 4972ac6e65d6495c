#pragma once

#include <QListWidget>

namespace platform {
struct Volume;
}

bool canBeEjected(const platform::Volume &volume); // and is one that people know
QIcon iconOfVolume(const platform::Volume &volume);

// The mounted volumes that people know, as they come and go.
class CVolumeMenu : public QListWidget {
public:
    enum class Mode {
        AllVolumes,
        OnlyEjectables, // empty disc drives first, which ejecting opens; one row is always selected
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
