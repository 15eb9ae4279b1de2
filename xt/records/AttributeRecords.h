// The records of attributes, of their definitions, and of the list by which a part finds them.
#pragma once

#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/DtkXtOutput.h"

XtIndex FirstAttributeOf(const DtkXtNode& node);

// Whole records: for each kind the attribute and its values.
void WriteNodeAttributes(DtkParasolidWriteContext& context, const DtkXtNode& node);

// The fields behind type and index, and the record that belongs to them.
void WriteAttributeDefinition(DtkParasolidWriteContext& context, const DtkXtNode& node);
void WriteAttributeList(DtkParasolidWriteContext& context, const DtkXtNode& node);
