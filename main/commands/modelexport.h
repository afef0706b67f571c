#pragma once
// The model for other programs: a copy of the design goes to a converter, which asks the user for the rest.

#include <QString>

class MainWindow;

/// A copy with poses made real and with the views that a viewer offers: the present one, the fixed ones and those of
/// the floor plan. The design stays as it is.
bool saveWithNamedViews(const QString &path);

/// To Lumadecor, where that is installed. No menu offers it.
void exportToLumadecor(MainWindow &window);
