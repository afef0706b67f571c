#pragma once
// The named output ranges that a design may carry in a block of its root, each with a small picture.
// The functions work on one list, which stands for the design between a load and the next load or clear.
// Only other programs of the suite call this: nothing here does.

#include "engine/options.h"

#include <QString>
#include <array>

/// As it is stored.
struct ExtendSectionInfo {
    using Point = std::array<float, 3>;
    float nearClip = 0, farClip = 0, fieldOfView = 0, bank = 0, distance = 0;
    Point eye{}, direction{}, corners[2]{};
    qint32 nameLength = 0;
    char name[260]{}; ///< code page 932
    Point sectionLines[2][2]{};
    qint32 wallDispMode = 1;                    ///< 0 shown, 1 near ones hidden, 2 hidden
    qint32 partsDispMode = HiddenLevelsLeftOut; ///< a `HiddenLevelsMode`
};
static_assert(sizeof(ExtendSectionInfo) == 388);

/// Gives the number of ranges; a damaged block has none.
int HUTIL_LoadExtendSectionInfo();
int HUTIL_GetExtendSectionInfoNum();
/// The picture goes to `path`, unless that is empty. False for no such range.
bool HUTIL_GetExtendSectionInfo(int index, ExtendSectionInfo &record, const QString &path);
/// Index -1 appends. A file that cannot be read leaves the range without a picture.
bool HUTIL_SetExtendSectionInfo(int index, const ExtendSectionInfo &record, const QString &path);
/// False without ranges: the block is deleted then.
bool HUTIL_SaveExtendSectionInfo();
/// Empties the list and deletes the block.
void HUTIL_ClearExtendSectionInfo();
