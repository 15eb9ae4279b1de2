#include "sources/util/curves/Dtk_Point.h"

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

size_t Dtk_Point::GetSize() const {
  return Dtk_Entity::GetSize() + sizeof(Dtk_Point) - sizeof(Dtk_Entity);
}

int Dtk_Point::Transform(const Dtk_transfo& transform) {
  m_point = transform.TransformPoint(m_point);
  return dtkNoError;
}

int Dtk_Point::Serialize(Dtk_SerialFile& file) {
  Dtk_Entity::Serialize(file);
  file.Transfer(m_point);
  return file.Status();
}
