#pragma once
// What the pages of the colour editor and of the texture dialog have in common.

#include "controls/fieldset.h"

/// Keeps the fields of frames below each other in one line.
inline constexpr int CaptionWidth = 84;

QWidget *pageOf(std::initializer_list<QWidget *> frames);

/// The page "反射/発光" around its three sliders. The first two are grey while the reflection is the standard one.
QWidget *reflectionPage(FieldSet &fields, FieldSet::Get<bool> isStandard, FieldSet::Set<bool> setStandard,
                        QWidget *brightness, QWidget *highlight, QWidget *emission);
