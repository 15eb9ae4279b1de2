// The base of all surfaces: parameter box, normals, derivatives, and the forms that a surface keeps
// of itself.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/curves/Dtk_Extension.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/surfaces/SurfaceDirections.h"

struct Dtk_2dVector {
  double u = 0, v = 0;
};

inline constexpr DerivativeOrders kFirstDerivatives{1, 1, 1};   // S, Sv, Su in 4 entries
inline constexpr DerivativeOrders kSecondDerivatives{2, 2, 2};  // S, Sv, Svv, Su, Suv, -, Suu

// S(u, v) is the surface's point. Its normal is Su x Sv made unit, and after a transform T that
// keeps angles the point at (u, v) is T(S(u, v)), mirrors included. Queries change neither the
// surface nor what it is built on, but they keep forms for the next query: one thread at a time.
class Dtk_Surface : public Dtk_Entity {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_SURFACE;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Entity::IsOfType(id); }
  size_t GetSize() const override;
  int Serialize(Dtk_SerialFile& file) override;
  // Curves and base surfaces are held, not copied, and Transform moves them for every holder. This
  // exchanges them for copies that nobody else holds.
  virtual void UnshareGeometry() {}
  // Normals that a surface stores move as plain vectors, so a mirror leaves them against Su x Sv.
  // This turns them round.
  virtual void ReverseStoredNormals() {}

  // --- Parameter box ---
  Dtk_Domain GetDomain() const;  // the natural one when there is no box
  bool HasDomain() const { return m_domain.IsSet(); }
  virtual int TrimByDomain(const Dtk_Domain& domain);  // four times kUnbounded clears it
  virtual Dtk_Result<Dtk_Domain> GetNaturalDomain() const = 0;
  virtual bool IsUClosed() const { return false; }
  virtual bool IsVClosed() const { return false; }
  bool IsClosed(Along along) const { return along == Along::kU ? IsUClosed() : IsVClosed(); }

  // --- Evaluation; orders that a class doesn't have are dtkErrorNotYetImplemented ---
  virtual Dtk_Result<Dtk_pnt> EvaluatePoint(double u, double v) const = 0;
  // Of length 1. Where the surface has none, as at a pole, that of a place nearby.
  virtual Dtk_Result<Dtk_dir> EvaluateNormal(double u, double v) const;
  virtual Dtk_Result<Dtk_dir> EvaluateDerivative(double u, double v, int uOrder, int vOrder,
                                                 Dtk_Extension extension = {}) const;
  // Fills a table of at least orders.Count() entries. Entry (0, 0) is the point; those above the
  // total order are not to be read.
  virtual int EvaluateDerivatives(double u, double v, const DerivativeOrders& orders,
                                  std::span<Dtk_dir> table, Dtk_Extension extension = {}) const;
  // Along a curve on the surface, from the derivatives of its parameter curve. The direction has
  // length 1.
  Dtk_Result<Dtk_dir> EvaluateDirection(double u, double v, const Dtk_2dVector& first) const;
  Dtk_Result<Dtk_dir> EvaluateCurveSecondDerivative(double u, double v, const Dtk_2dVector& first,
                                                    const Dtk_2dVector& second) const;
  virtual Dtk_Result<Dtk_Box> GetBoundingBox() const;  // dtkTypeNotSupported without NURBS form

  // --- The NURBS form has the same points at the same (u, v); null when there is none ---
  // The caller owns what comes back, with a copy of the surface's attribute set.
  Dtk_NurbsSurfacePtr ToNurbs() const;
  // Over the box in place of the domain. Extrusions, transformed surfaces, fillets, planes with a
  // domain and NURBS surfaces without one ignore the box.
  Dtk_NurbsSurfacePtr ToNurbs(const Dtk_Domain& box) const;
  // For code that only reads: the kept form itself, until the surface changes.
  virtual const Dtk_NurbsSurface* ReadNurbs() const;

  // A place for whatever else a search has learnt about the surface: one T for each surface, made
  // empty on first use, and let go when the surface changes. A copy of the surface has none.
  template <class T>
  std::shared_ptr<T> GetKept() const {
    static constexpr char kKey = 0;
    std::shared_ptr<void>& kept = m_kept.Find(&kKey);
    if (!kept) kept = std::make_shared<T>();
    return std::static_pointer_cast<T>(kept);
  }

 protected:
  Dtk_Surface() = default;
  Dtk_Surface(const Dtk_Surface&) = default;
  Dtk_Surface& operator=(const Dtk_Surface&) = default;

  // A new form, over the box where there is one.
  virtual Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>& box) const;
  // Whatever changes shape, domain or parameters calls this.
  void ReleaseForms() const;
  // The surface lies under a transform that isn't linear, and wants a finer form.
  bool WantsFineForm() const;
  // EvaluateDerivative for a class whose own operation is the table.
  Dtk_Result<Dtk_dir> DerivativeFromTable(double u, double v, int uOrder, int vOrder,
                                          Dtk_Extension extension) const;

 private:
  class KeptData {
   public:
    KeptData() = default;
    KeptData(const KeptData&) {}
    KeptData& operator=(const KeptData&);
    std::shared_ptr<void>& Find(const void* key);  // null at first

   private:
    std::vector<std::pair<const void*, std::shared_ptr<void>>> m_entries;
  };

  Dtk_Domain m_domain;
  mutable Dtk_NurbsSurfacePtr m_nurbs;  // copies of the surface share it, so nobody changes it
  mutable KeptData m_kept;
};
