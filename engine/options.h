#pragma once
// The names of panes, draw options, draw flags, display modes, draw types and setting items. Their numbers are stored
// in files.

enum ViewPaneId { PaneFront = 0, PaneSide = 1, PaneTop = 2, PanePerspective = 3 };

/// For `Qmi_SetDrawOption`. They belong to the document and its undo steps.
enum DrawOption {
    SymbolsInPerspective = 4, // frame, handles and lights are drawn in pane 3
    GroupsOfPane0 = 17,       // and the following two: the `DrawGroups` that the pane shows
    GroupsInPerspective = 20,
    ByPixels = 33,     // 2 shading by pixels, 0 plain
    EyeDistance = 48,  // stereo, 0 to 300 mm
    StereoDepth = 49,  // 0 to 8: moves the scene behind the screen
    UprightLines = 51, // they stay upright in the picture
    Shadows = 0x10000,
    HiddenCastShadows = 0x10001, // parts that are not shown cast them too
    ShadowDarkness = 0x10002,    // 0 to 255
    ShadowSoftness = 0x10003,    // 0 to 255
    PixelEffects = 0x20001,      // shadows and reflections of shading by pixels
    ColourVision = 0x30000,      // 0 off, 1 P type, 2 D type
    Cataract = 0x30001,          // 0 off, up to 255
};

/// The top byte of a shape's option word. A shape without a group is always drawn.
enum DrawGroups : unsigned {
    HiddenWallGroup = 0x01000000,
    ShasenGroup = 0x02000000,
    HiddenRoofGroup = 0x04000000,
    AllDrawGroups = 0xFF000000
};

/// For `Qmi_InitDrawEx`.
enum DrawFlag : unsigned {
    OffScreen = 0x88,
    Antialiasing = 0xf00, // a level from 1 to 5
    ShadowMaps = 0x3000,  // a level from 1 to 3
    PixelShading = 0x200000,
};

/// For `Qmi_SetPartsDispMode`: how hidden levels, such as roofs and ceilings, are shown.
enum HiddenLevelsMode {
    HiddenLevelsDrawn = 0,
    HiddenLevelsTranslucent = 1,
    HiddenLevelsLeftOut = 2, // neither drawn nor picked
};

/// For `Qmi_SetPartsDrawType`.
enum PartsDrawType {
    DrawnAsParent = 0,
    DrawnAsItIs = -1,
    DrawnTranslucent = -2,
    DrawnGrey = -3,
    DrawnGlowing = -4,
    DrawnInverted = -5,
    DrawnAsWire = -6,
    DrawnNot = -7,
};

/// The bits for `Qmi_SetGridMode`. Snapping is up to the callers.
enum GridBits {
    GridSnaps = 1,
    GridShown = 2,      // in the orthographic panes
    GuideGridShown = 8, // on the ground of the perspective
};

/// For `ItemLightSymbols`.
enum LightSymbols { LightSymbolsHidden = 0, LightSymbolsShown = 1, LightSymbolsDragged = 2 };

/// For `Qmi_SetExtEnv`.
enum SettingItem {
    ItemWrittenGroups = 13,       // the `DrawGroups` in the scene for the ray tracer
    ItemMidMotionDisplay = 17,    // parts are shown in their chosen poses
    ItemLightSymbols = 18,        // a `LightSymbols`
    ItemShasenPart = 100,         // the part of the height limits; -1 none
    ItemMissingFile = 0x10000004, // a text: the picture for lack of which the last save failed
};
