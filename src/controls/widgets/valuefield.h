#pragma once

#include <QTextEdit>
#include <QTextLayout>

// Shows a value that people can select and copy. It looks like a label and is as high as its text. Words that
// are longer than a line, such as file names and checksums, can break anywhere.
class ValueField : public QTextEdit {
public:
    static constexpr int overhang = 1; // room around the text for accents that extend beyond the line

    explicit ValueField(QWidget *parent = nullptr);

    // Setting the same value again keeps the selected text.
    void setValue(const QString &text);
    // Shows each of these as a token. Copying them puts commas between them.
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
    QString keptTogether(QString words) const;
    QString withGoodBreaks(QString text) const;
    void paintPlates(QPainter &painter, const QTextLine &line, QStringView text) const;

    QString m_value;
    QStringList m_tokens;
    mutable QHash<int, int> m_heights; // heights by width
};
