#pragma once

#include <QTextEdit>

// A value that people can select and copy. It looks like a label and is as high as its text needs; words that
// are longer than a line, as names of files and checksums are, break anywhere.
class ValueField : public QTextEdit {
public:
    static constexpr int overhang = 1; // around the text, for accents that reach beyond their line

    explicit ValueField(QWidget *parent = nullptr);

    // The same value again leaves what is selected of it.
    void setValue(const QString &text);
    // Each on a plate of its own; what is copied has commas between them.
    void setTokens(QStringList tokens);

    int heightForWidth(int width) const override;

protected:
    void changeEvent(QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    QMimeData *createMimeDataFromSelection() const override;

private:
    void paintPlate(QPainter &painter, int start, int end) const;

    QString m_value;
    QStringList m_tokens;
    mutable QHash<int, int> m_heights; // by width
};
