#!/bin/sh
# Merges two states of a page for git: base, ours, theirs, length of the conflict markers, path.
# Servers write the reports of their checks anew each day: ours will do until then.
case "$5" in */_lint/*) exit 0 ;; esac
# Each state says when it was written. That never stands in the way of its text: the later time
# counts, and takes its place in all three before they are compared.
latest=$(grep -hm1 '^  at: ' "$2" "$3" | sort | tail -n 1)
if [ -n "$latest" ]; then
  for state in "$1" "$2" "$3"; do
    sed "1,/^  at: /s|^  at: .*|$latest|" "$state" >"$state.merging" && cat "$state.merging" >"$state"
    rm -f "$state.merging"
  done
fi
exec git merge-file --marker-size="$4" "$2" "$1" "$3"
