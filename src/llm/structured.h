// An answer that is a record:
//
//   const auto review = llm::complete_structured<Review>(model, request, call);
//
// The model is told the record's JSON Schema. What comes back is outside input all the same: limits
// of lengths and numbers are the caller's to check.
#pragma once

#include "llm/exchange.h"
#include "llm/model.h"

namespace orvane::llm {

// Throws what the model throws, and an LlmError of the kind `serde` for an answer that does not
// fit.
template <record::Record Answer>
Answer complete_structured(Model& model, const Request& request, const Call& call) {
  return read_answer<Answer>(model.complete_json(request, record::schema_of<Answer>(), call).value);
}

}  // namespace orvane::llm
