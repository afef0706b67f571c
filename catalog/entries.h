#pragma once
#include <QImage>
#include <QStringList>

/// An entry of a result list: a file of the library, or an item of the data centre.
struct PARTNAME {
    QString ItemId = {};
    QString FileName = {};
    /// Ends in a slash. Of hits the full path, of selections the path below the library, both as the disk spells them;
    /// of online items the folder of the thumbnail on the server.
    QString Folder = {};

    // Of online items only:
    QString DataFolder = {};
    QString ThumbnailPath = {};
    QImage Thumbnail = {};
    bool thumbnailAsked = false; // the server may have none
    int StyleNumber = 0;
    QString StyleName = {};
    QStringList attributes = {}; // once they were asked for
};

enum class CatalogueResultList { Hits = 0, Online = 1, Selection = 2 };

/// An online item has 18 texts: two empty ones, the server's fifteen, and the address of its file.
constexpr int AttributeCount = 18, DataUrlAttribute = 17;
