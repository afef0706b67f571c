#pragma once
// What reader and writer of jw_cad files (.jwc) share of their layout: four text lines of 200 bytes, tables,
// then records of lines, arcs and texts, the strings of the texts, records of points, and the layers' names.

#include <QByteArrayView>

namespace cad::jw
{

inline constexpr char identification[] = "jw_cad(c)data.......a...m...............";
inline constexpr int headLineLength = 200;
inline constexpr int headLength = 4 * headLineLength;
inline constexpr int textTablesOffset = 1709; // words for each size of text: colours, widths, heights, spacings
inline constexpr int textSizes = 11;
inline constexpr int layerGroups = 16; // a scale for each follows the tables
inline constexpr int layersInGroup = 16;
inline constexpr int layers = layerGroups * layersInGroup;
inline constexpr int layerStatesLength = 544; // then the current layer of each group
inline constexpr int layerNameLength = 8;

} // namespace cad::jw
