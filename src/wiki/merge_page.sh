#!/bin/sh
# Merges two states of a page for git: base, ours, theirs, length of the conflict markers.
# Each state says when it was written and how far it may be trusted. That never stands in the way of its text:
# the later time and the lower trust count, and take their places in all three before they are compared. Nobody
# can tell any more whose text it is then.
latest=$(grep -hm1 '^  at: ' "$2" "$3" | sort | tail -n 1)
trust=$(grep -hm1 -E '^  trust: (tool_result|model_generated)$' "$2" "$3" | sort | tail -n 1)
for state in "$1" "$2" "$3"; do
  sed -e "${latest:+1,/^  at: /s|^  at: .*|$latest|}" \
    -e "${trust:+1,/^---\$/s/^  trust: [a-z_]*\$/$trust/}" \
    -e "1,/^---\$/s/^  text: [\"']\{0,1\}[0-9a-f]\{12\}[\"']\{0,1\}\$/  text: merged/" "$state" >"$state.merging" &&
    cat "$state.merging" >"$state"
  rm -f "$state.merging"
done
exec git merge-file --marker-size="$4" "$2" "$1" "$3"
