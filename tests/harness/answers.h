#pragma once
// A user who answers the modal windows that a command brings, one after the other:
//
//     const Answers user{press(u"はい", u"保存しますか"), [](QWidget &dialog) { … }};
//     choose("InitMenu");
//
// A window too many, or one too few at the end of the scope, fails the test.

#include <QTest>
#include <QtWidgets>
#include <deque>
#include <gmock/gmock.h>

/// All that the window's labels say.
inline QString textsOf(QWidget &window)
{
    QStringList texts{window.windowTitle()};
    for (const QLabel *label : window.findChildren<QLabel *>())
        texts += label->isVisible() ? label->text() : QString();
    return texts.join(u'\n');
}

/// Clicks the button whose caption begins so.
inline void clickButton(QWidget &window, QStringView caption)
{
    for (QAbstractButton *button : window.findChildren<QAbstractButton *>())
        if (button->text().startsWith(caption) || button->text().remove(u'&').startsWith(caption))
            return button->click();
    ADD_FAILURE() << "no button " << qPrintable(caption.toString()) << " in " << qPrintable(textsOf(window));
    window.close();
}

/// The modal window that waits for the user. One in which he can work nothing only asks for patience.
inline QDialog *waitingDialog()
{
    auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
    const auto isWorked = [](const QWidget *widget) {
        return widget->focusPolicy() != Qt::NoFocus || qobject_cast<const QAbstractButton *>(widget);
    };
    return dialog && std::ranges::any_of(dialog->findChildren<QWidget *>(), isWorked) ? dialog : nullptr;
}

/// The same when it has just come: each is given only once, however long its answer takes.
inline QDialog *nextDialog()
{
    QDialog *dialog = waitingDialog();
    if (!dialog || dialog->property("answered").toBool())
        return nullptr;
    dialog->setProperty("answered", true);
    QObject::connect(dialog, &QDialog::finished, dialog, [dialog] { dialog->setProperty("answered", false); });
    return dialog;
}

class Answers
{
public:
    using Answer = std::function<void(QDialog &window)>;

    Answers(std::initializer_list<Answer> answers) : m_answers(answers)
    {
        m_look.callOnTimeout([this] { look(); });
        m_look.start(5);
    }
    ~Answers() { EXPECT_EQ(m_answers.size(), 0u) << "windows that did not come"; }

private:
    void look()
    {
        QDialog *dialog = nextDialog();
        if (!dialog)
            return;
        if (m_answers.empty()) {
            ADD_FAILURE() << "unexpected window: " << qPrintable(textsOf(*dialog));
            return dialog->reject();
        }
        // Outside this timer, which must go on for the windows that the answer brings.
        QTimer::singleShot(0, dialog, [dialog, answer = m_answers.front()] { answer(*dialog); });
        m_answers.pop_front();
    }

    std::deque<Answer> m_answers;
    QTimer m_look;
};

/// Presses a button of a window that says this.
inline Answers::Answer press(QStringView button, QStringView saying = {})
{
    return [button = button.toString(), saying = saying.toString()](QDialog &window) {
        EXPECT_THAT(textsOf(window).toStdString(), testing::HasSubstr(saying.toStdString()));
        clickButton(window, button);
    };
}

inline Answers::Answer press(QMessageBox::StandardButton button, QStringView saying = {})
{
    return [button, saying = saying.toString()](QDialog &window) {
        const auto *buttons = window.findChild<QDialogButtonBox *>();
        const QAbstractButton *found = buttons ? buttons->button(QDialogButtonBox::StandardButton(button)) : nullptr;
        press(found ? found->text() : QStringLiteral("?"), saying)(window);
    };
}
