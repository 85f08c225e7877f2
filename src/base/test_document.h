// For tests of editors that change one value of a person's file.
#pragma once

#include <gtest/gtest.h>

namespace orvane {

// Sets the value, or removes what is there if it is null.
template <class Document, class Case>
void expect_edit(Document& document, const Case& edit) {
  if (edit.value.is_null()) {
    EXPECT_TRUE(document.remove(edit.path));
    EXPECT_FALSE(document.remove(edit.path));
  } else {
    document.set(edit.path, edit.value);
    EXPECT_EQ(*document.find(edit.path), edit.value);
  }
}

}  // namespace orvane
