#pragma once
// Day, evening and night: lights, the switches of lamps and a background, laid over the scene in one go.

#include "engine/lightfile.h"
#include "main/views/background.h"

#include <memory>

class ScenePreset
{
public:
    enum Mask { Everything = 0, Lights = 1, Background = 2, PartSwitches = 4 };

    /// False, and empty, for what is no preset. "<Aquire>" and "<Apply>" in the path instead keep the scene as it is
    /// now and put that back; they give false too.
    bool Load(const QString &path);
    /// Takes the preset from the scene.
    bool Aquire(int mask = Everything);
    /// Beside the lights that it has already.
    void takeBackground() { m_data->background = Bak_Image::current(); }
    /// Leaves its lights and switches in the design, where undo and files take them along, until they are fetched or
    /// others take the place of all that the design has.
    void keepInDesign() const;
    /// Not those of earlier versions, which nobody took away.
    static bool isKeptInDesign();
    /// False, and empty, when none are kept there.
    bool fetchKept();
    static void forgetKept();
    void Clear();
    /// Lights go to those of their names, or with `replace` take the place of all. Of the mask only `Background`
    /// counts. Makes no step and draws nothing.
    bool apply(bool replace, int mask = Everything) const;

    /// The lights and the sky that are as the former preset makes them become as this one does. What the user has
    /// changed stays. Makes no step and draws nothing.
    void follow(const ScenePreset &former) const;

    bool exists() const { return m_data.has_value(); }
    std::optional<BackgroundInfo> background() const { return m_data ? m_data->background : std::nullopt; }
    QString path() const { return m_path; }
    /// The lamps in the rooms of a floor plan get this switch, whatever the preset says.
    void SetPLSwitch(int on) { m_plSwitch = on; }

    QString Name;
    double North = 0; // degrees by which the lights are turned; set it after loading

private:
    enum class Lamps { AsCaptured, Off, OutsideOn, On };
    struct Data {
        std::vector<StoredLight> lights;
        Lamps lamps = Lamps::AsCaptured;
        std::vector<std::pair<int, bool>> partSwitches;
        std::optional<BackgroundInfo> background;
    };
    LightRecord turned(LightRecord record) const;
    void applyLights(bool replace) const;
    void switchLamps(int part, bool on) const;

    std::optional<Data> m_data;
    QString m_path;
    int m_plSwitch = -1;
    std::shared_ptr<ScenePreset> m_capture;
};

/// A file keeps fewer digits.
bool isLike(const LightRecord &a, const LightRecord &b);

namespace LIT_MAIN
{
bool applyLightPack(const ScenePreset &preset, int mask = ScenePreset::Everything);
/// Lays the preset over the design, turned to its north, as one step of undo. False, and no change, for a damaged one.
bool applyLightPack(const QString &path, int mask = ScenePreset::Everything);
} // namespace LIT_MAIN
