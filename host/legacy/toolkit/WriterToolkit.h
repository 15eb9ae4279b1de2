// The toolkit of NxToolkit.h on top of the system's own writer; the one that the legacy back end
// was made for doesn't exist on this platform. It collects what the parts are given, and writes
// nothing before they are closed.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "host/common/ZovuvizApiGuard.h"
#include "host/legacy/toolkit/CollectedPart.h"

namespace ZEK {

class WriterToolkit : public UGW {
 public:
  // What the writer refuses of the parts' content goes to the losses.
  explicit WriterToolkit(std::shared_ptr<LossReport> losses);

  // Comes first: from here on the writer's session runs, for as long as the toolkit lives.
  int RegisterPSComponent(const PS_COMPONENT& functions) override;
  // Refused for a folder that can't be written, and for the path of a part that is open.
  UGW_RESULT<UGW_PART*> CreatePartFile(const std::string& path, int version,
                                       UGW_UNITS units) override;
  // One session of the writer for each part that is nobody's component.
  UGW_RESULT<std::string> CloseAllParts() override;

 private:
  std::optional<NXDTKZovuvizApiScope> api_;
  ToolkitState state_;
  std::vector<std::unique_ptr<CollectedPart>> parts_;
};

}  // namespace ZEK
