#pragma once
// All that the window shows of one item, made from its file or from texts that were handed over.

#include "proppane/proppane.h"
#include "proppane/record.h"

#include <QStringList>

namespace proppane
{

/// What the data centre has for an item; empty where it has nothing.
struct ItemLinks {
    QString maker, showroom, campaign, news;
};
ItemLinks askDataCentre(PropPaneKind kind, const QString &itemTitle);

struct ShownItem {
    PropPaneKind kind = PropPaneKind::Part;
    QString title;     ///< above the picture
    QString itemTitle; ///< by which the data centre and the maker's page know it
    PartsDetailRecord record;

    QString nameLine, colorMaterial, price, size;
    QStringList rows; ///< the remarks, or the body of an information

    QString model; ///< the file that turns in the preview; `picture` stands in until it does
    QImage picture;
    QSizeF proportions; ///< to which the picture is stretched; empty: its own
    QImage photo;

    ItemLinks links;
    QString magazineUrl, magazineTip;

    bool isProduct() const { return kind != PropPaneKind::Information && kind != PropPaneKind::Note; }
};

// `withStyle` adds the style to the remarks.

/// Of a file that cannot be read, only the name is shown.
ShownItem partItem(const QString &path, PropPaneKind kind, bool withStyle);
/// Nothing when the picture cannot be read.
std::optional<ShownItem> materialItem(const QString &path, bool withStyle);
ShownItem handedItem(const PropPaneParam &param, bool withStyle);
ShownItem informationItem(const PropPaneInformation &information, PropPaneKind kind);

} // namespace proppane
