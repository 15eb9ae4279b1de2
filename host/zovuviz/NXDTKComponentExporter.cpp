#include "host/zovuviz/NXDTKComponentExporter.h"

#include <unordered_set>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {

NXDTKComponentExporter::NXDTKComponentExporter(CollectedModel& model, const IComponent& component)
    : model_(model),
      component_(component),
      filePath_(model.FileNames().PathFor(component)),
      fileName_(StringUtil::ExtractFileNameNoExtension(filePath_)),
      tolerances_(model.TakeTolerances()) {}

void NXDTKComponentExporter::Write() const {
  if (const UTF8String colours = model_.Options().CDFPath(); !colours.IsEmpty()) {
    const UTF8String path = model_.FileNames().Locate(colours);
    Check(DtkUgw_SetColorDefinitionFile(path.Value()), path);
  }
  WritePreference("Distance Tolerance", tolerances_.distance);
  WritePreference("Angle Tolerance", tolerances_.angle);

  std::unordered_set<const NXDTKGeometryProxy*> written;
  for (const UTF8String& id : childIds_) {
    model_.CheckIsNoComponent(component_, id);
    for (const NXDTKGeometryProxyPtr& proxy : model_.GeometryProxies(id)) {
      if (!written.insert(proxy.get()).second) continue;
      const Dtk_string name = proxy->Info().GetName();
      Check(proxy->Write(), name.IsEmpty() ? id : name.ToUtf8());
    }
  }
}

void NXDTKComponentExporter::WritePreference(const char* title,
                                             const std::optional<double>& value) const {
  if (!value) return;
  const Dtk_MetaDataPtr entry = Dtk_MetaData::CreateMetaData(MetaDataTypeEnum::TypeProperty, title,
                                                             dtk_RealText(*value), "STRING");
  entry->SetCategory("Modeling Preferences");
  Check(DtkUgw_SetModelingPreferences(entry), title);
}

void NXDTKComponentExporter::Check(int status, const UTF8String& name) const {
  if (status == dtkNoError) return;
  model_.ReportLoss(
      name, "not written to " + fileName_.Value() + ".prt, " + dtk_StatusName(status).ToUtf8());
}

}  // namespace ZEK
