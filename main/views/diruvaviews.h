#pragma once
// The viewpoints that came with the rooms of a floor plan, in the coordinates of the whole scene.

#include "engine/views.h"

#include <optional>

class clsDiruvaViews
{
public:
    /// Takes the views of all parts that have a network id, in the place of the former ones.
    void CollectViews();

    int GetViewCount() const { return int(m_records.size()); }
    std::optional<View> GetView(int number) const;
    /// Its name, with the storey where several rooms have the same.
    QString captionOf(int number) const;
    std::optional<View> GetViewById(int networkId) const;

    /// Lends them to the engine as registered viewpoints, for the time of a rendering or an export.
    void CreateViews();
    void DeleteViews();

private:
    struct DiruvaViewRecord {
        int id, part;
        View view;
        int engineView = -1;
    };
    std::vector<DiruvaViewRecord> m_records;
};

extern clsDiruvaViews g_DiruvaViews;
