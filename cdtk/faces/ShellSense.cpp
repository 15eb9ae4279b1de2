#include "cdtk/faces/ShellSense.h"

#include "cdtk/faces/EnclosedVolume.h"
#include "cdtk/faces/LoopMeasures.h"

namespace {

constexpr double kLeastExtent = 1e-6;

double AtLeast(double extent) { return std::abs(extent) < kLeastExtent ? kLeastExtent : extent; }

}  // namespace

double GetSignedBoxVolume(const CDtkTopo_Shell& shell) {
  if (shell.Faces().IsEmpty()) return 0;
  CDtk3d_Box pushedOut, pushedIn;
  for (const CDtkTopo_Face& face : shell.Faces()) {
    if (face.Has(FaceFlag::kInvalidLoops | FaceFlag::kInvalidTrim)) continue;
    OffsetBoxes boxes;
    AddOffsetBoxes(face, boxes);
    if (!boxes.normalSide.valid) return 1;
    cdtk::AddBox(pushedOut, boxes.normalSide);
    cdtk::AddBox(pushedIn, boxes.oppositeSide);
  }
  const Dtk_dir outer = pushedOut.max - pushedOut.min, inner = pushedIn.max - pushedIn.min;
  const Dtk_dir growth = outer - inner, mean = (outer + inner) / 2;
  const double sign = growth.x + growth.y + growth.z > 0 ? 1 : -1;
  return sign * AtLeast(mean.x) * AtLeast(mean.y) * AtLeast(mean.z);
}

double GetSignedVolume(const CDtkTopo_Shell& shell) {
  const auto volume = shell.IsClosed() ? EnclosedVolume(shell) : std::nullopt;
  return volume && std::abs(*volume) > 0 ? *volume : GetSignedBoxVolume(shell);
}

double GetVolume(const CDtkTopo_Shell& shell) {
  shell.GetBoundingBox();
  return 0;
}
