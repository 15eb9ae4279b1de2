// Parts for tests of records.
#pragma once

#include "ugw/file/BlocClasses.h"
#include "ugw/file/VideBloc.h"
#include "ugw/om/assembly/OCC_part.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/om/feature/ESS_part.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/NewPart.h"

namespace Dtk_Ugw {

// The identity is derived from the name, so two entries of the same name also have equal
// identities.
inline PartEntry NewEntry(const std::string& name) {
  PartEntry entry;
  entry.name = name;
  entry.identity = "identity of " + name;
  return entry;
}

// Without the seed: the blocks hold their main objects and no settings.
struct BarePart : NewPart {
  // The members are set in an order that later lines need: the kCM block has to be in the file
  // before Block() can fetch it for the tail of the records.
  BarePart(const PartEntry& entry, const Dtk_string& path, int format, bool isMetric = true)
      : NewPart(entry, path, format, isMetric) {
    records = AddBlock<UGS::RM_part>(BlocType::kRM);
    features = AddBlock<UGS::CM_part>(BlocType::kCM);
    AddBlock<UGS::ESS_part>(BlocType::kESS);
    AddBlock<UGS::OCC_part>(BlocType::kOCC);
    file.AddBloc(std::make_unique<VideBloc>(file));
    StandardBloc& block = Block(BlocType::kCM);
    recordsTail = std::make_shared<Tail1>(block, block.GetFileName(), "RM", "R");
  }

  StandardBloc& Block(BlocType type) { return *file.GetBloc<StandardBloc>(type); }

 private:
  // The root object gets tag 1 and the main object tag 3 before PrepareForSave, and the block is
  // moved into the file last, since it can't be used here afterwards. The pointer returned shares
  // the main object with the root, so what a test changes through records or features is changed
  // in the block.
  template <class T>
  ShaPtr<T> AddBlock(BlocType type) {
    auto block = NewStandardBloc(file, static_cast<uint32_t>(type), type);
    auto mainObject = std::make_shared<T>();
    block->GetRootObject().tag = 1;
    mainObject->tag = 3;
    block->GetRootObject().partObject = mainObject;
    block->PrepareForSave();
    file.AddBloc(std::move(block));
    return mainObject;
  }
};

}  // namespace Dtk_Ugw
