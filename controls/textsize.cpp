#include "controls/textsize.h"

#include "controls/onscreen.h"

#include <QFontDatabase>
#include <QGuiApplication>
#include <QScreen>
#include <QWindow>
#include <private/qhighdpiscaling_p.h>
#include <qpa/qplatformwindow.h>
#include <qpa/qwindowsysteminterface.h>

#undef signals // a name in GLib's headers
#include <gio/gio.h>

namespace
{

constexpr const char *gnomeInterface = "org.gnome.desktop.interface", *gnomeFactor = "text-scaling-factor";

/// Null where there is none, and on X11, where Qt follows it by itself.
GSettings *openGnomeSettings()
{
    if (!QGuiApplication::platformName().startsWith(QLatin1String("wayland")) ||
        !qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME"))
        return nullptr;
    GSettingsSchemaSource *source = g_settings_schema_source_get_default();
    GSettingsSchema *schema = source ? g_settings_schema_source_lookup(source, gnomeInterface, true) : nullptr;
    if (!schema) // GLib ends a program that opens an unknown one
        return nullptr;
    g_settings_schema_unref(schema);
    GSettings *settings = g_settings_new(gnomeInterface);
    g_signal_connect(settings, "changed::text-scaling-factor", G_CALLBACK(followTextScale), nullptr);
    return settings;
}

} // namespace

double textScale(double points, double factor)
{
    // Desktops begin with 9 to 11 points.
    return std::clamp((points > 11 ? points / 10 : 1) * factor, 1.0, 3.0);
}

void scaleWindows(double scale)
{
    QHighDpiScaling::setGlobalFactor(scale);
    for (QWindow *window : QGuiApplication::allWindows()) {
        if (!window->handle())
            continue;
        const QSize size = window->size();
        QWindowSystemInterface::handleGeometryChange(window, window->handle()->geometry());
        if (window->windowStates() == Qt::WindowNoState)
            window->resize(size.boundedTo(roomForWindow(*window->screen())));
    }
}

void followTextScale()
{
    if (qEnvironmentVariableIsSet("QT_SCALE_FACTOR")) // chosen for this program alone
        return;
    static GSettings *const gnome = openGnomeSettings();
    static double scale = 1;
    const double asked = textScale(QFontDatabase::systemFont(QFontDatabase::GeneralFont).pointSizeF(),
                                   gnome ? g_settings_get_double(gnome, gnomeFactor) : 1);
    const QSizeF screen = QSizeF(QGuiApplication::primaryScreen()->size()) * scale;
    // With less than 640 × 360 pixels the main window has no room for its panes.
    const double possible = std::max(1.0, std::min({asked, screen.width() / 640, screen.height() / 360}));
    if (!qFuzzyCompare(scale, possible))
        scaleWindows(scale = possible);
}
