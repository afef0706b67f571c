#pragma once
// A manual to read. The mouse turns its pages and follows its links, while the keys stay with the drawing.

#include <QTextBrowser>

class ManualText : public QTextBrowser
{
    Q_OBJECT
public:
    ManualText();

    /// Shows a Markdown file, with this paragraph (counted from 0) at the upper edge.
    void open(const QString &path, int topBlock = 0);
    QString path() const { return document()->baseUrl().toLocalFile(); }
    int topBlock() const { return m_topBlock; }

    struct Section {
        QString heading;
        int block;
    };
    const QList<Section> &sections() const { return m_sections; }
    void scrollTo(int block);

    /// Goes on from the last place that was found, and round at the end. ２ and 2 are the same.
    void search(const QString &words);

signals:
    void opened();
    void scrolled();

protected:
    void changeEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void follow(const QUrl &link);
    void setColumn();
    void noteTop(int top);
    double topOf(const QTextBlock &block) const;

    QList<Section> m_sections;
    int m_topBlock = 0;
};
