// The base of all surfaces: parameter box, normals, derivatives.
#pragma once

#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/entities/Dtk_Entity.h"

struct Dtk_2dVector {
  double u = 0, v = 0;
};

class Dtk_Surface : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_SURFACE;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  size_t GetSize() const override;
  int Serialize(Dtk_SerialFile& file) override;

  // --- Parameter box ---
  Dtk_Domain GetDomain() const;  // the natural one when there is no box
  bool HasDomain() const { return m_domain.IsSet(); }
  virtual int TrimByDomain(const Dtk_Domain& domain);  // four times kUnbounded clears it
  virtual Dtk_Result<Dtk_Domain> GetNaturalDomain() const = 0;
  virtual bool IsUClosed() const { return false; }
  virtual bool IsVClosed() const { return false; }

  // --- Evaluation ---
  virtual Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const = 0;
  // Of length 1. Where the surface has none, as at a pole, that of a place nearby in the box.
  virtual Dtk_Result<Dtk_dir> EvaluateNormal(double u, double v) const;
  virtual Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder) const;
  // Derivative (i, j) at i * (vOrder + 1) + j; those above the total order stay zero.
  Dtk_Result<std::vector<Dtk_dir>> EvaluateDerivatives(double u, double v, int uOrder, int vOrder,
                                                       int totalOrder) const;
  // Along a curve on the surface, from the derivatives of its parameter curve. The direction has
  // length 1.
  Dtk_Result<Dtk_dir> EvaluateDirection(double u, double v, const Dtk_2dVector& first) const;
  Dtk_Result<Dtk_dir> EvaluateCurveSecondDerivative(double u, double v, const Dtk_2dVector& first,
                                                    const Dtk_2dVector& second) const;
  virtual Dtk_Result<Dtk_Box> GetBoundingBox() const = 0;  // dtkTypeNotSupported when endless

 protected:
  Dtk_Surface() = default;
  Dtk_Surface(const Dtk_Surface&) = default;
  Dtk_Surface& operator=(const Dtk_Surface&) = default;

 private:
  struct Tangents {
    Dtk_dir alongU, alongV;
  };
  Dtk_Result<Tangents> EvaluateTangents(double u, double v) const;
  Dtk_Result<Dtk_dir> NormalNearby(double u, double v, const Tangents& tangents) const;

  Dtk_Domain m_domain;
};
