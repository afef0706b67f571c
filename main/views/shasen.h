#pragma once
// The slanted planes that limit the height of a building on its site, shown over the house as a part that is in no
// step of undo. The floor plan brings their script along.

class ShasenObject
{
public:
    ShasenObject() = default;
    ShasenObject(const ShasenObject &) = delete;
    ShasenObject &operator=(const ShasenObject &) = delete;
    ~ShasenObject() { UnLoad(); }

    /// False when the design has no floor plan, or that has no such planes.
    bool Load();
    void UnLoad();
    int ShasenPartsIndex() const { return m_part; }
    bool IsChildParts(int part) const;

    /// Removes planes that were left in the design.
    static void DeleteOldShasenObject();

private:
    int m_part = -1;
};

/// Shows the planes, or tells why there are none; or takes them away.
/// Whether the floor-plan program has stored the site's planes in the house.
bool hasShasenPlanes();
void SetShasenCheckMode(bool on);

namespace RX_MAIN
{
/// The building that the floor-plan program has made, among the part's children; -1 none.
int FindChildByWorkId(int parent);
} // namespace RX_MAIN
