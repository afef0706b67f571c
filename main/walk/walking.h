#pragma once
// The walk as a whole: its beginning, its end, and the ways back. It lasts as long as the palette shows its page, and
// is one step of undo. Dialogs such as those of videos and paths take the main mode in between, and give it back.

namespace Walk
{

bool isWalking();

/// Opens the walk's page of the palette, and so begins. False when the present mode allows no walk.
bool startWalking(bool touchDown = true);
/// Goes back to the palette that was shown before, and so ends.
void stopWalking();

/// Begins without a look at the palette; during a walk it only takes the main mode again. With `touchDown` the eye
/// lands on the floor.
void WalkThrough_Click(bool touchDown);
/// The eye stays where it has come to; the field of view is that of the beginning again.
void ExitWalkThrough_Click();

/// For the palette's page.
void pageEntered();

/// "少し前の視点に戻す" comes back to the views as they are now.
void keepStepBackView();

} // namespace Walk
