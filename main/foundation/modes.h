#pragma once
// Which tool or dialog owns the user's input in the view panes.

/// Numbers are those that other programs of the suite and saved tool states use.
enum MainMode {
    ModeView = 0, // drags work the camera
    ModeSelect = 1,
    ModePartSelected = 2,
    ModePartDialog = 3,
    ModeShapeSelected = 4,
    ModeShapeDialog = 5,
    ModeLightDialog = 6,
    ModeViewpointDialog = 7,
    ModeMaterialDialog = 8,
    ModeVideoOutput = 10,
    ModeFileBrowser = 11,
    ModeDragCreate = 12,
    ModeSensorDialog = 13,
    ModePathEdit = 14,
    ModeWalkThrough = 15,
    ModeMeasure = 19,
    ModeRendering = 20,
    ModeGroupSelected = 21,
    ModeGroupPlacement = 22,
    ModeSunlightSetup = 24,
    ModeInteriorDiagnosis = 25,
    ModeEyedropper = 26,
    ModeLightEdit = 27,
    ModeSunlightCheck = 28,
};

/// Read it anywhere; change it with RX_UICTL::ChangeMode, which brings the menus into step.
extern MainMode g_MainMode;
