// The structure of a model: its file, its parts and assemblies, and what sorts their content.
#pragma once

#include <cstddef>

#include "framework/Export.h"
#include "framework/IEntity.h"
#include "framework/Maths.h"

namespace ZEK {

// An entity that lists others by their ids.
class ZEK_API IContainer : public IEntity {
 public:
  virtual size_t ChildCount() const = 0;
  virtual const UTF8String& ChildAt(size_t index) const = 0;
};

class ZEK_API IComponent : public IContainer {
 public:
  virtual bool IsRoot() const = 0;  // its file is the one that the host asked for
};

class ZEK_API IPart : public IComponent {};

class ZEK_API IAssembly : public IComponent {};  // instances, and maybe geometry of its own

// The whole model. Its one child is the root component.
class ZEK_API IFile : public IContainer {
 public:
  virtual bool IsWriteWanted() const = 0;
};

class ZEK_API IInstance : public IEntity {
 public:
  virtual const UTF8String& ComponentId() const = 0;
  virtual const Matrix3d* Transform() const = 0;  // null: placed as it is
};

class ZEK_API IGeometricSet : public IContainer {};  // geometry and further sets

class ZEK_API ILayer : public IEntity {
 public:
  virtual int Number() const = 0;  // 0 for a layer without number
  virtual const IdSet& Members() const = 0;
};

class ZEK_API IRenderStyle : public IEntity {
 public:
  virtual RGBColor Colour() const = 0;
};

}  // namespace ZEK
