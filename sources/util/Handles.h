// The classes of the model by name, with their handles. Enough for every header that keeps or hands
// over an object without looking into it.
#pragma once

#include "sources/util/BaseTypes/Dtk_SmartPtr.h"

// DTK_HANDLE(Dtk_Curve) declares class Dtk_Curve and makes Dtk_CurvePtr a name for
// Dtk_SmartPtr<Dtk_Curve>. The semicolon comes from the use. Code that calls through a handle must
// include the header of the class.
#define DTK_HANDLE(name) \
  class name;            \
  using name##Ptr = Dtk_SmartPtr<name>

DTK_HANDLE(Dtk_Entity);
DTK_HANDLE(Dtk_Info);
DTK_HANDLE(Dtk_Material);
DTK_HANDLE(Dtk_RenderInfos);
DTK_HANDLE(Dtk_PhysicalMaterialInfos);
DTK_HANDLE(Dtk_LineTypeDefinition);
DTK_HANDLE(Dtk_MetaData);
DTK_HANDLE(Dtk_Properties);
DTK_HANDLE(Dtk_Stream);
DTK_HANDLE(Dtk_Camera);

// The declarations don't tell which class derives from which. To turn a Dtk_LinePtr into a
// Dtk_CurvePtr, code needs the definition of Dtk_Line.
DTK_HANDLE(Dtk_Point);
DTK_HANDLE(Dtk_Curve);
DTK_HANDLE(Dtk_Line);
DTK_HANDLE(Dtk_Polyline);
DTK_HANDLE(Dtk_NurbsCurve);
DTK_HANDLE(Dtk_Conic);
DTK_HANDLE(Dtk_Ellipse);
DTK_HANDLE(Dtk_Hyperbola);
DTK_HANDLE(Dtk_Parabola);
DTK_HANDLE(Dtk_ParametricCurve);
DTK_HANDLE(Dtk_Surface);
DTK_HANDLE(Dtk_PlaneSurface);
DTK_HANDLE(Dtk_NurbsSurface);
DTK_HANDLE(Dtk_LinearExtrusionSurface);
DTK_HANDLE(Dtk_RuledSurface);
DTK_HANDLE(Dtk_TurnedSurface);
DTK_HANDLE(Dtk_RevolutionSurface);
DTK_HANDLE(Dtk_StandardRevolutionSurface);
DTK_HANDLE(Dtk_CylindricalSurface);
DTK_HANDLE(Dtk_ConicalSurface);
DTK_HANDLE(Dtk_SphericalSurface);
DTK_HANDLE(Dtk_ToroidalSurface);
DTK_HANDLE(Dtk_OffsetSurface);
DTK_HANDLE(Dtk_TransformedSurface);
DTK_HANDLE(Dtk_MeshSurface);
DTK_HANDLE(Dtk_FilletSurface);

DTK_HANDLE(Dtk_Body);
DTK_HANDLE(Dtk_TopologicalEntity);
DTK_HANDLE(Dtk_Lump);
DTK_HANDLE(Dtk_Volume);
DTK_HANDLE(Dtk_Shell);
DTK_HANDLE(Dtk_Face);
DTK_HANDLE(Dtk_Loop);
DTK_HANDLE(Dtk_Coedge);
DTK_HANDLE(Dtk_Edge);
DTK_HANDLE(Dtk_Vertex);

DTK_HANDLE(Dtk_mesh);
DTK_HANDLE(Dtk_mesh_face);

DTK_HANDLE(Dtk_Fdt);
DTK_HANDLE(Dtk_2dEntity);
DTK_HANDLE(Dtk_Leader);
DTK_HANDLE(Dtk_Annotation);
// A new class goes above the #undef below, which keeps the macro out of the files that include
// this one.
DTK_HANDLE(Dtk_Symbol);

#undef DTK_HANDLE
