#pragma once
// What the parts tree does to the thing behind a line. Each change is one step of undo.

#include "main/tree/nodes.h"

class QWidget;

namespace Tree
{

/// False while another window or tool has the design in its hands.
bool CanOpenEditDialog();

/// The part in which a part or a shape stands.
int levelOf(const Node &node);
void select(const Node &node);
void openProperties(const Node &node);
/// Whether `edit` opens something.
bool hasEditor(const Node &node);
void edit(const Node &node);

QString nameOf(const Node &node);
void rename(const Node &node, const QString &name);
void toggleShown(int part);
void toggleLock(const Node &node);
void toggleFloorTab(int part);
void toggleLight(int light);

void cut(const Node &node);
bool mayPaste(const Node &node);
void paste(const Node &node);
void remove(const Node &node);
/// Asks first, or tells why not. Gives the part that was moved or made, else -1.
int drop(const Node &source, const Node &target, bool copy, QWidget *owner);

} // namespace Tree
