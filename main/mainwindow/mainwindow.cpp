#include "main/mainwindow/mainwindow.h"

#include <QMenuBar>

MainWindow::MainWindow()
{
    setWindowTitle(QStringLiteral("3D Domiva Designer"));
    m_actions = std::make_unique<Actions>(*menuBar(), *this);
    AreaCommands::connectAll(*m_actions, *this);
    m_actions->on("QuitMenu", [this] { close(); });
}

MainWindow::~MainWindow() = default;
