// What all entities of a model have in common.
#pragma once

#include "framework/Export.h"
#include "framework/Strings.h"

namespace ZEK {

struct ExtensionData;
class ObjectVisitor;

// Entities are interfaces with one query for each thing that can be asked; what they are made of
// (edges, curve data, polygons) are plain values. Queries that may have no answer return an
// optional or a pointer. An entity that was handed to a consumer lives until the consumer is
// destroyed.
class ZEK_API IEntity {
 public:
  virtual ~IEntity() = default;

  virtual const UTF8String& Id() const = 0;  // no other entity of the model has it
  virtual const UTF16String& Name() const = 0;
  virtual bool IsVisible() const = 0;
  virtual const IdSet& RenderStyles() const = 0;  // the first one gives the colour

  // FindExtensionData<T>(entity) in ExtensionData.h asks for data of a known type.
  virtual const ExtensionData* ExtensionDataOfType(const UTF8String& typeId) const = 0;

  virtual void Accept(ObjectVisitor& visitor) const = 0;  // calls `Visit` for the entity's kind
};

}  // namespace ZEK
