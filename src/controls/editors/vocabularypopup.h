#pragma once

#include <QComboBox>
#include <functional>
#include <optional>

// Lets people choose from the addresses that a published vocabulary defines for a value. If a file has a
// value that isn't in the vocabulary, the menu shows that one, too.
class VocabularyPopupButton : public QComboBox {
public:
    std::function<void(const QString &address)> valueChosen; // called when people choose a different value

    QString value() const; // empty if there is none
    void setValue(const std::optional<QString> &address); // nullopt if several items have different values

protected:
    VocabularyPopupButton(const QString &name, QWidget *parent);
    void addValue(const QString &title, const QString &address);

private:
    int m_knownValues = 0;
    std::optional<QString> m_value = QString();
};

// How a picture was made, in the terms of the IPTC: photographed, drawn, created by an algorithm.
class TavDigitalSourcePopupButton : public VocabularyPopupButton {
public:
    explicit TavDigitalSourcePopupButton(QWidget *parent = nullptr);
};

// Whether others may use a file for data mining and machine learning.
class TavDataMiningPopupButton : public VocabularyPopupButton {
public:
    explicit TavDataMiningPopupButton(QWidget *parent = nullptr);
};
