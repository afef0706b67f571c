#include "controls/style.h"

#include <QApplication>
#include <QFont>
#include <QPalette>
#include <QStyleFactory>

using namespace Qt::StringLiterals;

void applyStyle(QApplication &application)
{
    QFont font(u"Noto Sans CJK JP"_s);
    font.setPixelSize(13);
    application.setStyle(QStyleFactory::create(u"Fusion"_s));
    application.setFont(font);
    QPalette colours;
    const std::pair<QPalette::ColorRole, QRgb> light[] = {
        {QPalette::Window, 0xfff4f5f6},     {QPalette::WindowText, 0xff333c47}, {QPalette::Base, 0xffffffff},
        {QPalette::AlternateBase, 0xfff7f9fa}, {QPalette::Text, 0xff333c47},    {QPalette::Button, 0xfffafbfb},
        {QPalette::ButtonText, 0xff333c47}, {QPalette::Highlight, 0xff2f74b5},  {QPalette::HighlightedText, 0xffffffff},
        {QPalette::Mid, 0xffb9c0c7},        {QPalette::Link, 0xff2f74b5},
    };
    for (const auto &[role, colour] : light)
        colours.setColor(role, QColor::fromRgba(colour));
    application.setPalette(colours);
}
