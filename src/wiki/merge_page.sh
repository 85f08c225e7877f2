#!/bin/sh
# Merges two states of a page for git: base, ours, theirs, length of the marks at conflicts, path.
# Servers write the reports of their checks anew each day: ours will do until then.
case "$5" in */_lint/*) exit 0 ;; esac
# Each state says when it was written and how far it may be trusted. That never stands in the way of its text:
# the later time and the lower trust count, and take their places in all three before they are compared. Nobody
# can tell any more whose text it is then.
#
# Whoever shares the wiki writes its pages. Nothing of them may become a part of a command.

# Names what a line says about how the page was made, if it says it as servers do.
names='
  NR == 1 { is_head = $0 == "---" }
  NR > 1 && $0 == "---" { is_head = 0 }
  /^[^ ]/ { is_generated = is_head && $0 == "generated:" }
  { name = ""; said = $2; gsub(/["\047]/, "", said) }
  is_generated && NF == 2 && /^  at: / && said ~ \
    /^[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]T[0-9][0-9]:[0-9][0-9]:[0-9][0-9]Z$/ { name = "at" }
  is_generated && NF == 2 && /^  trust: / && said ~ /^[a-z_]+$/ { name = "trust" }
  is_generated && NF == 2 && /^  text: / && said ~ /^[0-9a-f]+$/ && length(said) == 12 { name = "text" }'
latest=$(for state in "$2" "$3"; do awk "$names"'name == "at" { print said }' "$state"; done | sort | tail -n 1)
trust=$(for state in "$2" "$3"; do
  awk "$names"'name == "trust" && said ~ /^(tool_result|model_generated)$/ { print said }' "$state"
done | sort | tail -n 1)
for state in "$1" "$2" "$3"; do
  ends_line=$(tail -c 1 "$state")
  awk -v latest="$latest" -v trust="$trust" "$names"'
    name == "at" && latest { $0 = "  at: \"" latest "\"" }
    name == "trust" && trust { $0 = "  trust: " trust }
    name == "text" { $0 = "  text: merged" }
    { printf "%s%s", (NR > 1 ? "\n" : ""), $0 }' "$state" >"$state.merging" &&
    { [ -n "$ends_line" ] || [ ! -s "$state" ] || echo >>"$state.merging"; } &&
    cat "$state.merging" >"$state"
  rm -f "$state.merging"
done

# Where both have changed the same lines, the page has both afterwards. Of its properties ours count, since two of one
# name could not be read. A conflict would wait for a person, who may hear of it in weeks; nothing is committed until
# then, and agents read the marks.
for state in "$1" "$2" "$3"; do
  head=$(awk 'NR == 1 && !/^---\r?$/ { exit } NR > 1 && /^---\r?$/ { print NR; exit }' "$state")
  head -n "${head:-0}" "$state" >"$state.head"
  tail -n "+$((${head:-0} + 1))" "$state" >"$state.body"
done
is_unreadable=0
git merge-file -q --ours "$2.head" "$1.head" "$3.head" && git merge-file -q --union "$2.body" "$1.body" "$3.body" &&
  cat "$2.head" "$2.body" >"$2" || is_unreadable=1
rm -f "$1.head" "$2.head" "$3.head" "$1.body" "$2.body" "$3.body"
exit $is_unreadable
