#!/bin/sh
# Merges two states of a page for git: base, ours, theirs, length of the conflict markers, path.
# Servers write the reports of their checks anew each day: ours will do until then.
case "$5" in */_lint/*) exit 0 ;; esac
# Each state says when it was written. That never stands in the way of its text: the later time
# counts, and takes its place in all three before they are compared.
#
# Whoever shares the wiki writes its pages. Nothing of them may become a part of a command.

# The line of a state that says when it was made, and what it says: 5 "2026-01-01T00:00:00Z"
time_of() {
  awk '
    NR == 1 && $0 != "---" { exit }
    NR > 1 && $0 == "---" { exit }
    /^[^ ]/ { is_generated = $0 == "generated:" }
    is_generated && /^  at: "?[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]T[0-9][0-9]:[0-9][0-9]:[0-9][0-9]Z"?$/ {
      gsub(/"/, "", $2)
      printf "%d \"%s\"\n", NR, $2
      exit
    }' "$1"
}

latest=$(for state in "$2" "$3"; do time_of "$state"; done | cut -d ' ' -f 2 | sort | tail -n 1)
if [ -n "$latest" ]; then
  for state in "$1" "$2" "$3"; do
    line=$(time_of "$state" | cut -d ' ' -f 1)
    [ -n "$line" ] || continue
    { head -n $((line - 1)) "$state"; printf '  at: %s\n' "$latest"; tail -n +$((line + 1)) "$state"; } \
      >"$state.merging" && cat "$state.merging" >"$state"
    rm -f "$state.merging"
  done
fi
exec git merge-file --marker-size="$4" "$2" "$1" "$3"
