#pragma once
// Which other objects a value of the scene names. Copying, freeing textures and giving out indices go by this.

#include "engine/data/fields.h"

namespace engine
{

enum class Link { Part, Model, Attribute, Color, Texture };

/// Calls visit(kind, index) for every object that the value names; a changeable value may get other numbers.
void visitLinks(Is<ShapeData> auto &shape, auto &&visit)
{
    visit(Link::Color, shape.color);
    visit(Link::Texture, shape.texture.texture);
    for (auto *looks : {&shape.faceLooks, &shape.solidLooks})
        for (auto &[face, look] : *looks) {
            visit(Link::Color, look.color);
            visit(Link::Texture, look.texture);
        }
}
void visitLinks(Is<PartData> auto &part, auto &&visit)
{
    visit(Link::Part, part.parent);
    for (auto &child : part.children)
        visit(Link::Part, child);
    visit(Link::Model, part.model);
    visit(Link::Texture, part.environmentMap);
    for (auto &other : part.route)
        visit(Link::Part, other);
    for (auto &other : part.litParts)
        visit(Link::Part, other);
    for (auto &sensor : part.sensors)
        visit(Link::Part, sensor.target);
}
/// The shapes are values of their own: only their links are read here, never changed.
void visitLinks(Is<ModelData> auto &model, auto &&visit)
{
    visit(Link::Attribute, model.attribute);
    for (const Ref<ShapeData> &shape : model.shapes)
        visitLinks(*shape, visit);
}
void visitLinks(Is<LightData> auto &light, auto &&visit) { visit(Link::Part, light.part); }
void visitLinks(Is<LeadData> auto &lead, auto &&visit)
{
    for (auto *list : {&lead.actions, &lead.stops})
        for (auto &action : *list)
            visit(Link::Part, action.part);
    for (auto &motion : lead.begun)
        visit(Link::Part, motion.part);
}
void visitLinks(Is<DocumentData> auto &document, auto &&visit) { visit(Link::Color, document.currentColor); }
void visitLinks(auto &, auto &&) {}

} // namespace engine
