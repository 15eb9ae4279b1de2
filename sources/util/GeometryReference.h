// The curve or surface of an entity in a file: whether there is one, its class, its own record.
#pragma once

#include "sources/util/Handles.h"

class Dtk_SerialFile;

// Reading makes an object of the stored class; a null reference leaves the handle as it is. Classes
// that no reader can make fail in both directions.
void Dtk_SerializeCurveRef(Dtk_SerialFile& file, Dtk_CurvePtr& curve);
void Dtk_SerializeSurfaceRef(Dtk_SerialFile& file, Dtk_SurfacePtr& surface);

// For geometry that its holder can't do without: a null reference fails, and whatever fails leaves
// the handle as it is.
void Dtk_SerializeRequiredRef(Dtk_SerialFile& file, Dtk_CurvePtr& curve);
void Dtk_SerializeRequiredRef(Dtk_SerialFile& file, Dtk_SurfacePtr& surface);
