// An answer that is a record:
//
//   const auto review = llm::complete_structured<Review>(model, request, call);
//
// The model is told the record's JSON Schema, or what `Answer::schema()` makes of it. What comes
// back is outside input all the same: limits of lengths and numbers are the caller's to check.
#pragma once

#include "llm/exchange.h"
#include "llm/model.h"

namespace orvane::llm {

template <record::Record Answer>
json::Value schema_for() {
  if constexpr (requires { Answer::schema(); })
    return Answer::schema();
  else
    return record::schema_of<Answer>();
}

// Throws what the model throws, and an LlmError of the kind `serde` for an answer that does not
// fit.
template <record::Record Answer>
Answer complete_structured(Model& model, const Request& request, const Call& call) {
  return read_answer<Answer>(model.complete_json(request, schema_for<Answer>(), call).value);
}

}  // namespace orvane::llm
