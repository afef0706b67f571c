#pragma once
// The manuals beside the panes: a panel at the left edge of the main window, which can be made wider and narrower. At
// the right edge, tool windows would cover the step that explains them.

#include <QDockWidget>

class MainWindow;
class ManualText;
class QComboBox;
class QDialog;

class ManualPanel : public QDockWidget
{
public:
    explicit ManualPanel(MainWindow &window);

    /// Opens a manual where it was left, or closes it when it is shown.
    void toggle(const QString &path);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *makePage();
    void leaveInSight(QDialog &dialog) const;
    void open(const QString &path);
    void shut();
    void keepPlace() const;

    MainWindow &m_window;
    ManualText *m_text;
    QComboBox *m_contents;
};
