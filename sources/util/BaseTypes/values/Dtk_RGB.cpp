/*
 * Lets code work with the colours of the running session without holding the table. Each call
 * fetches the table anew through dtk_GetColorTable and passes the work on to it, with an answer of
 * its own for the case that there is no session.
 */
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/values/Dtk_ColorTable.h"

Dtk_ColorTable* dtk_GetColorTable() {
  Dtk_API* const session = Dtk_API::GetAPI();
  return session ? &session->GetColorTable() : nullptr;
}

int dtk_GetColorIndexInTable(const Dtk_RGB& color) {
  Dtk_ColorTable* const table = dtk_GetColorTable();
  // The undefined colour is turned away here, before the table could give it an id.
  return table && !color.IsUndefined() ? table->FindOrAdd(color) : -1;
}

void dtk_SetColorInTable(int id, const Dtk_RGB& color) {
  if (Dtk_ColorTable* const table = dtk_GetColorTable()) table->Set(id, color);
}

int dtk_FindColorId(const Dtk_RGB& color) {
  const Dtk_ColorTable* const table = dtk_GetColorTable();
  return table ? table->FindId(color) : 0;
}

Dtk_Result<Dtk_RGB> dtk_GetColorById(int id) {
  if (const Dtk_ColorTable* const table = dtk_GetColorTable()) {
    const Dtk_Result<Dtk_RGB> found = table->GetColor(id);
    // An entry whose red and alpha are both negative answers like an unknown id.
    if (found && (found->red >= 0 || found->alpha >= 0)) return found;
  }
  return {1};
}

int dtk_GetColorExtra(int id) {
  const Dtk_ColorTable* const table = dtk_GetColorTable();
  // The status need not be checked: for an unknown id the table puts kNoColorId into the value.
  return table ? table->GetExtraValue(id).value : kNoColorId;
}

int dtk_SetColorExtra(int id, int value) {
  Dtk_ColorTable* const table = dtk_GetColorTable();
  return table ? table->SetExtraValue(id, value) : dtkNoError;
}

void dtk_ResetColorExtras() {
  if (Dtk_ColorTable* const table = dtk_GetColorTable()) table->ResetExtraValues();
}

void dtk_ClearColorTable() {
  if (Dtk_ColorTable* const table = dtk_GetColorTable()) table->Clear();
}
