// Looks through what is new in a project for preferences of its people: in what they said to their
// agents, in pages with rules, and in the languages that they work with.
#pragma once

#include "core/settings/profile.h"
#include "knowledge/profile/sentence_classifier.h"
#include "store/learning/profile_evidence.h"
#include "store/store.h"

namespace orvane::knowledge {

// Returns how much was found that was not known. Nothing is read twice, unless this throws.
int harvest(Store& store, profile_evidence::Project project, const ProfileSettings& settings,
            ProfileModel& model);

}  // namespace orvane::knowledge
