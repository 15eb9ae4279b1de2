// Calls one function for each kind of entity: `entity.Accept(visitor)`.
#pragma once

#include "framework/Components.h"
#include "framework/Export.h"
#include "framework/Geometry.h"

namespace ZEK {

// Kinds that a visitor doesn't override are passed over.
class ZEK_API ObjectVisitor {
 public:
  virtual ~ObjectVisitor() = default;

  virtual void Visit(const IPart&) {}
  virtual void Visit(const IAssembly&) {}
  virtual void Visit(const IInstance&) {}
  virtual void Visit(const IFile&) {}
  virtual void Visit(const ILayer&) {}
  virtual void Visit(const IGeometricSet&) {}
  virtual void Visit(const IRenderStyle&) {}
  virtual void Visit(const IBrep&) {}
  virtual void Visit(const ICurve&) {}
  virtual void Visit(const IPoint&) {}
  virtual void Visit(const IPolygonMesh&) {}
  virtual void Visit(const IWorkPlane&) {}
  virtual void Visit(const IWorkAxis&) {}
  virtual void Visit(const IWorkPoint&) {}
  virtual void Visit(const IAnnotationCallout&) {}
  virtual void Visit(const IEntity&) {}  // the kinds of OtherEntities.h
};

}  // namespace ZEK
