#pragma once
// What an installation sets for the property window.

#include <QString>

namespace proppane
{

struct CProductSetting {
    // ps.ini, section AppInfo
    bool PropPaneAutoClose = false;   ///< the window goes some time after the pointer has left it, not at once
    int PropPaneAutoCloseTime = 5000; ///< ms
    QString TempFolderName;

    // the machine-wide settings
    bool Debug = false;        ///< the remarks tell an item's style, too
    bool IgnoreCursor = false; ///< the pointer's leaving does not close the window
    QString ProductType;       ///< tells the maker's page which program asks

    static CProductSetting read();
};

} // namespace proppane
