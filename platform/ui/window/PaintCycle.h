// One step a turn, after posted messages and input: paints the windows that ask for it, then shows what has changed on any surface.
#pragma once

class SurfacePeer;

namespace PaintCycle {
void Request(SurfacePeer& peer); // cheap; once a turn is enough
void Forget(SurfacePeer& peer);
void RunNow(); // before a picture is taken or a blocking call
} // namespace PaintCycle
