#pragma once

#include <QComboBox>
#include <functional>
#include <optional>

// Chooses one of the addresses that a published list has for a value. A file's own value stays among them
// also when the list lacks it.
class VocabularyPopupButton : public QComboBox {
public:
    std::function<void(const QString &address)> valueChosen; // by people, when it is another one

    QString value() const; // empty: none
    void setValue(const std::optional<QString> &address); // nullopt: several items that differ

    bool differs() const { return currentIndex() < 0; }

protected:
    VocabularyPopupButton(const QString &name, QWidget *parent);
    void addValue(const QString &title, const QString &address);

    void wheelEvent(QWheelEvent *event) override;

private:
    int m_knownValues = 0;
    std::optional<QString> m_value = QString();
};

// How a picture came about, in the words of the press: photographed, drawn, made by an algorithm.
class TavDigitalSourcePopupButton : public VocabularyPopupButton {
public:
    explicit TavDigitalSourcePopupButton(QWidget *parent = nullptr);
};

// Whether others may search a file for data and train algorithms with it.
class TavDataMiningPopupButton : public VocabularyPopupButton {
public:
    explicit TavDataMiningPopupButton(QWidget *parent = nullptr);
};
