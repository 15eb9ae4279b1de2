// Branch and bound over the box trees of one or two objects. It descends them in step, drops every
// group of nodes that can't hold a solution, and hands the groups of leaves that are left to a
// derived class, which solves them and adds what it finds. Solutions are kept in order, each once;
// where the mode seeks a best one, only those within the tolerance of the best stay.
#pragma once

#include "include/tslib/IwSolution.h"
#include "sources/tslib/solvers/IwTree.h"

using IwNodeGroup = std::array<const IwTreeNode*, 2>;  // with one tree the second is null

enum class IwSolutionOrder : std::uint32_t {
  kByValue = 0,  // the best first
  kByFirstParameter = 1,
  kByValueThenParameters = 2,
  kByBothParameters = 3,
  kByParameters = 4,
};

// How bounds hold their values.
inline double IwSignedSquare(double x) { return x * std::abs(x); }

class IwGlobalSolver {
 public:
  // The trees are borrowed. Without any, the solver only records.
  explicit IwGlobalSolver(const IwTree* first = nullptr, const IwTree* second = nullptr)
      : m_trees{first, second} {}
  virtual ~IwGlobalSolver() = default;

  // Adds to the solutions, which keep what was found before a failure. Where the mode seeks a best
  // value, the question's value is a bound on it. A value or reference that the mode needs and the
  // question lacks is answered as a missing object.
  IwStatus Solve(const IwQuestion& question, IwSolutionArray& solutions);
  // What Solve does before it walks, for those who bring their own solutions.
  void Prepare(const IwQuestion& question, IwSolutionArray& solutions);

  void AddSolution(const IwSolution& solution, IwSolutionOrder order);
  // One solution for both, when a range takes in the other or goes on in it.
  static std::optional<IwSolution> MergeSolutions(IwSolveMode mode, const IwSolution& a,
                                                  const IwSolution& b);

 protected:
  struct Split {
    size_t index = 0;  // of the node in the group
    bool secondChildFirst = false;
  };
  enum class Leaves { kFinished, kSubdivide };

  virtual IwStatus SolveNodes(const IwNodeGroup& group);
  virtual bool IsSolutionPossible(const IwNodeGroup& group) const;
  virtual bool IsTerminal(const IwNodeGroup& group) const;
  virtual IwResult<Split> ChooseSplit(const IwNodeGroup& group) const;
  virtual IwResult<std::array<IwNodeGroup, 2>> Subdivide(const IwNodeGroup& group) const;
  virtual IwResult<Leaves> LocalSolve(const IwNodeGroup& group);  // this one notes the group
  virtual bool IsSameSolution(const IwSolution& a, const IwSolution& b) const;

  // The mode whose box test and order of visits serve the question.
  virtual IwSolveMode GetBoxMode() const { return GetMode(); }
  virtual bool IsQuestionComplete() const;

  const IwQuestion& GetQuestion() const { return m_question; }
  IwSolveMode GetMode() const { return m_question.mode; }
  double GetTolerance() const { return m_question.tolerance; }
  double GetBound() const { return m_bound; }  // the signed square of the best value so far
  IwSolutionArray& GetSolutions() const { return *m_solutions; }
  void Record(IwSolution solution, const IwNodeGroup& group, IwSolutionOrder order);

 private:
  bool TightenBound(double value);  // false when the value is worse by more than the tolerance
  bool GoesBefore(const IwSolution& solution, const IwSolution& held, IwSolutionOrder order) const;
  bool MergeOnePair();
  void DropWorseSolutions();

  std::array<const IwTree*, 2> m_trees;
  IwQuestion m_question{.mode = IwSolveMode::kWithinTolerance, .keepAll = true};
  double m_bound = 0;
  IwSolutionArray* m_solutions = nullptr;
};

// What a mode does with the values of its solutions.
enum class IwExtremumKind { kMinimum, kMaximum, kSignedMinimum, kNone };
IwExtremumKind IwExtremumKindOf(IwSolveMode mode);
