// Kinds of entities that a model may hold and that no consumer here takes.
#pragma once

#include "framework/Export.h"
#include "framework/IEntity.h"

namespace ZEK {

class ZEK_API IAnimation : public IEntity {};
class ZEK_API IAnnotationCalloutElement : public IEntity {};
class ZEK_API IAssemblyFeatureOverride : public IEntity {};
class ZEK_API ICamera : public IEntity {};
class ZEK_API IConfig : public IEntity {};
class ZEK_API ICoordSys : public IEntity {};
class ZEK_API IExtensionGeometry : public IEntity {};
class ZEK_API IGenericObject : public IEntity {};
class ZEK_API IGroup : public IEntity {};
class ZEK_API ILight : public IEntity {};
class ZEK_API ILod : public IEntity {};
class ZEK_API IMaterial : public IEntity {};
class ZEK_API IMaterialTexture : public IEntity {};
class ZEK_API IPointCloud : public IEntity {};
class ZEK_API ISketch : public IEntity {};
class ZEK_API IView : public IEntity {};

}  // namespace ZEK
