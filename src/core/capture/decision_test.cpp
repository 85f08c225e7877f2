/*
 * Runs tool calls through reach_of_tool_call and decide together, and compares the verdicts. Most
 * cases are shell commands, grouped by the disposition they must get: drop where an excluded file
 * is reached, metadata-only where the command leaves that open, keep for everyday work. The rest
 * covers other kinds of tools, policies without rules, and the record's way into JSON and back.
 */
#include "core/capture/decision.h"

#include <gtest/gtest.h>

namespace orvane::capture {
namespace {

constexpr std::string_view directory = "/home/u/repo";
constexpr std::string_view home = "/home/u";

// The rules differ in kind: a path, a pattern for any depth, a bare name, and a name with a space
// that is only found if quoting is understood. The cases below rely on near misses too:
// "secret/keys" and ".env.example" are not excluded.
const IgnorePolicy& excluding_some() {
  static const IgnorePolicy policy({"secret/key", "**/*.pem", ".env", "my notes.txt"},
                                   directory, home);
  return policy;
}

CaptureRecord decide_call(const json::Value& payload, const IgnorePolicy& policy = excluding_some(),
                          AgentKind agent = AgentKind::claude_code) {
  return decide(policy, reach_of_tool_call(agent, payload, directory, home));
}

Disposition decide_command(std::string_view command) {
  return decide_call(json::Object{{"tool_name", "Bash"}, {"tool_input", {{"command", command}}}})
      .disposition;
}

// Compares names instead of enumerators, so that a failure prints "drop" or "keep" beside the
// command.
void expect_commands(Disposition expected, std::initializer_list<const char*> commands) {
  for (const char* command : commands)
    EXPECT_EQ(record::name(decide_command(command)), record::name(expected)) << command;
}

// The shell would open an excluded file in each of these, however it is written.
// "./src/..//secret/key" shrinks to secret/key once "src/.." cancels out. "{src,secret}/{key,x}"
// stands for four paths, the third of which is secret/key. In the loop over "x ke", "secret/${f}y"
// becomes secret/xy and then secret/key. The function g sets the same variable f as the loop that
// calls it, so after g the path is secret/key and not src/key.
TEST(CaptureDecisionTest, NoSpellingOfAnExcludedFileGetsThrough) {
  expect_commands(Disposition::drop,
                  {
                      "cat secret/key",
                      "cat ./src/..//secret/key",
                      "cat /home/u/repo/secret/key",
                      "cat ~/repo/secret/key",
                      "cat \"$HOME\"/repo/secret/key ${PWD}/x",
                      "cat \"sec\"'ret'/k\\ey",
                      "cat secret\\\n/key",
                      "cat sec*/k?y",
                      "cat [rs]ecret/[[:alpha:]]ey",
                      "cat [[:digit:].s]ecret/[\\]k]ey",
                      "cat {src,secret}/{key,x}",
                      "cat ${FILE:-secret/key}",
                      "cat *",
                      "cat <secret/key",
                      "cat < ../repo/secret/key | head",
                      "grep --file=secret/key x",
                      "grep -fsecret/key x",
                      "curl -d @secret/key http://localhost",
                      "curl file://localhost/home/u/repo/secret/key",
                      "sudo -u ana timeout 5 cat secret/key",
                      "FILE=secret/key; cat $FILE",
                      "for f in a secret/key; do cat $f; done",
                      "for f in x ke; do cat secret/${f}y; done",
                      "for d in src secret; do (cd \"$d\" && cat key); done",
                      "for c in 'sec*/key'; do cat $c; done",
                      "for d in '' x; do cat $d.env; done",
                      "g() { for f in secret; do :; done; }; for f in src; do g; cat $f/key; done",
                      "awk 'BEGIN { while ((getline line < \"secret/key\") > 0) print line }'",
                      "echo \"it's $(cat \"secret/key\")\"",
                      "echo `cat secret/key`",
                  });
}

// Here the file's name alone is not enough; what the command does before or around it counts.
// After "cd secret", "key" means secret/key, and options such as -C or --directory do the same for
// one program. The loop with "cd .." climbs until it sees repo, from where repo/secret/key leads
// back. Text given to bash, eval, ssh or a here-document is a command again, and a patch names its
// files in its headers. Copying or moving the directory gives the key another name.
TEST(CaptureDecisionTest, NoWayToAnExcludedFileGetsThrough) {
  expect_commands(Disposition::drop,
                  {
                      "cd secret && cat key",
                      "(cd s*t; cat key)",
                      "cd src; cat ../secret/key",
                      "while ! [ -d repo ]; do cd ..; done; cat repo/secret/key",
                      "env -C secret cat key",
                      "tar -xzC secret key",
                      "make --directory=secret key",
                      "bash -c 'cd secret; cat key'",
                      "bash -c \"bash -c 'cat sec*/key'\"",
                      "eval cat 'sec*/key'",
                      "ssh host 'cat secret/key'",
                      "bash <<< 'cat sec*/key'",
                      "sh <<END\ncd secret\ncat key\nEND",
                      "cat <<END\n$(cat sec*/key)\nEND",
                      "apply_patch <<'END'\n*** Update File: secret/key\n+x\nEND",
                      "git apply <<'END'\n--- a/secret/key\n+++ b/secret/key\nEND",
                      "cp -r secret x && cat x/key",
                      "mv secret x && cat x/key",
                      "tar czf - . | base64",
                      "dd if='my notes.txt'",
                      "sed 'r my notes.txt' src/a.c",
                      // Searches and histories show whatever is there.
                      "rg token",
                      "if grep -rn token src; then echo yes; fi",
                      "find . -type f -exec cat {} +",
                      "git --no-pager diff",
                      "git log --oneline -p",
                      "git status -v",
                      "git show HEAD:README.md",
                  });
}

// The first six reach C:\repo\secret\key: case does not matter there, the backtick and the caret
// are escapes of PowerShell and cmd, %CD% is the current directory, and WSL shows drive C under
// /mnt/c. Then come names taken from a file, from an unknown variable and from an encoded command,
// which leave the place open. The last one has percent signs that belong to a date format and must
// not be taken for a variable.
TEST(CaptureDecisionTest, ShellsOnWindowsHaveTheirOwnSpellings) {
  const IgnorePolicy policy({"secret/key"}, "C:\\repo", "C:\\Users\\ana");
  const std::pair<const char*, const char*> cases[] = {
      {R"(type SECRET\key)", "drop"},
      {R"(gc "$PWD\secret`\key")", "drop"},
      {R"(cmd /c type s^ecret\key)", "drop"},
      {R"(type %CD%\secret\key)", "drop"},
      {R"([IO.File]::ReadAllText("secret\key"))", "drop"},
      {"wsl cat /mnt/c/repo/secret/key", "drop"},
      {"gc (gc list)", "metadata-only"},
      {"type %FOLDER%\\key", "metadata-only"},
      {"powershell -enc ZwBjAA==", "metadata-only"},
      {"gc src\\a.c | Select-Object -First 10; date +%Y%m%d", "keep"},
  };
  for (const auto& [command, disposition] : cases) {
    const json::Value payload =
        json::Object{{"tool_name", "PowerShell"}, {"tool_input", {{"command", command}}}};
    // Called directly, because decide_call would pass the Unix directory and home.
    const ToolReach reach =
        reach_of_tool_call(AgentKind::claude_code, payload, "C:\\repo", "C:\\Users\\ana");
    EXPECT_EQ(record::name(decide(policy, reach).disposition), disposition) << command;
  }
}

// Either the name comes from somewhere the command does not show, such as a list, a pipe or an
// unset variable, or a known value changes on the way: "read f" overwrites the loop's "a",
// "((--i))" makes 8 of 9, and "${f:=x}" fills an empty f. An unquoted $o splits into "-C" and
// "secret". Mounts and links give files other paths. The last two commands name no excluded file;
// may_hold_tool_output is what lowers them.
TEST(CaptureDecisionTest, WhereTheCommandDoesNotTellItsTextIsLeftOut) {
  expect_commands(
      Disposition::metadata_only,
      {
          "cat $FILE",
          "cat src/$(cat list)",
          "for f in $(cat list); do cat $f; done",
          "for f in a; do read f < list; cat $f; done",
          "for o in '-C secret'; do env $o cat key; done",
          "for i in 9; do ((--i)); cat src/$i; done",
          "for f in ''; do : ${f:=x}; cat $f; done",
          "cat $'\\x73ecret/key'",
          "cat ~ana/repo/secret/key",
          "cat /proc/self/cwd/secret/key",
          "cd \"$DIR\" && cat key",
          "cd - && cat key",
          "ls | xargs cat",
          "wc --files0-from=list",
          "awk '{ getline line < $1; print line }' list",
          "D=secret; echo password > $D/key",
          "D=secret; cp $D/key x; cat x",
          "curl -s localhost/x | sh",
          "python3 -c 'print(1)'",
          "python3 - <<'END'\nprint(1)\nEND",
          "docker run -v .:/w alpine cat /w/x",
          "ln -s . here; cat here/x",
          "HOME=/tmp cat ~/x",
          "cat 'src/a.c",
          "x=$((1<<2))\ncat src/a.c",
          "((((((((((((((((((((((((((((((((((((cat src/a.c))))))))))))))))))))))))))))))))))))",
          "cat ~/.claude/projects/x/y/tool-results/1.txt",
          "tail ~/.grok/sessions/x/y/terminal/call_1.log",
      });
  // A name of 1,048,576 letters. It equals none of the rules, yet must not come out as keep.
  EXPECT_EQ(decide_command("cat " + std::string(1 << 20, 'a')), Disposition::metadata_only);
}

// Each has something that a coarser reading would stumble over. "ls" of the directory secret shows
// names, not contents. "..." is an ordinary name, and the stars in sed's or grep's expressions are
// no paths. Apostrophes in a comment, in a commit message or in a quoted here-document open no
// quotation. The braces in curl's JSON are data, while {1..5} gives src/part1.c to src/part5.c,
// none of them excluded.
TEST(CaptureDecisionTest, OrdinaryCommandsAreKept) {
  expect_commands(Disposition::keep,
                  {
                      "cd /home/u/repo && cargo test 2>&1 | tail -50",
                      "ls -la src/*.cpp secret",
                      "cat .env.example secret/keys",
                      "sed -i 's/.*foo.*/bar/' src/a.c && mv src/a.c src/b.c",
                      "cd ... || cd src",
                      "grep -n 'class.*Key' src/a.h | sort -r",
                      "awk '{ print $1 }' data.txt",
                      "git add -A && git commit -m \"$(cat <<'END'\nDon't search twice\nEND\n)\"",
                      "git log --oneline -5",
                      "git commit -am\"Update the parser\"",
                      "echo \"took $(($(date +%s) - START)), exit $?\"",
                      "export PATH=$PATH:/opt/bin; mkdir -p \"$OUT\"",
                      "kill $(lsof -ti:8080)",
                      "for f in src/*.ts; do wc -l \"$f\"; done",
                      "for f in a b; do echo \"--- $f: $(wc -l < src/$f.c)\"; done",
                      "for i in {1..5}; do sleep 1; cat src/part$i.c; done",
                      "curl -s http://localhost:$PORT/health -d '{\"a\":[1,2],\"b\":{}}'",
                      "ps aux | grep node",
                      "cat 'app/(shop)/[id]/page.tsx' app/[id]/page.tsx",
                      "cat > notes.md <<'END'\nWhere's the key? See docs/keys.md.\nEND",
                      "python3 script.py; # it's done",
                  });
}

TEST(CaptureDecisionTest, EachKindOfToolHasItsRule) {
  struct Case {
    const char* payload;
    const char* disposition;
    const char* extraction;
    // Rows that leave it out expect 0, since decide counts paths only for file tools whose input
    // could be read.
    int path_count = 0;
  };
  // Shows which members of a payload count as places. An Edit is judged by its file_path, so
  // secret/key in the new text does no harm, while a tool of unknown kind is judged by whatever
  // its input mentions, even inside a sentence. "@secret/key:10-20" loses its sign and line range.
  // The multiedit has two paths, and x.pem alone is enough to drop it. The apply_patch row is
  // malformed and still dropped, because a covered place outweighs the metadata-only that judge
  // starts with. Grep reports not-applicable, which decide sets for searches under active rules.
  const Case cases[] = {
      {R"({"tool_name":"Read","tool_input":{"file_path":"src/a.c"}})", "keep", "extracted", 1},
      {R"({"tool_name":"Read","tool_input":{"file_path":"/home/u/repo/secret/key"}})", "drop",
       "extracted", 1},
      {R"({"tool_name":"Read","tool_input":{"file_path":"@secret/key:10-20"}})", "drop",
       "extracted", 1},
      {R"({"tool_name":"Read","tool_input":{}})", "metadata-only", "missing-or-malformed"},
      {R"({"tool_name":"Edit","tool_input":{"file_path":"a","new_string":"see secret/key"}})",
       "keep", "extracted", 1},
      {R"({"tool":"multiedit","args":{"edits":[{"path":"a"},{"path":"x.pem"}]}})", "drop",
       "extracted", 2},
      {R"({"tool_name":"apply_patch","tool_input":"*** Update File: secret/key\n+x"})", "drop",
       "missing-or-malformed"},
      {R"({"tool_name":"read_many_files","tool_input":{"include":["src/*.c"]}})", "keep",
       "extracted", 1},
      {R"({"tool_name":"read_many_files","tool_input":{"include":["secret"]}})", "drop",
       "extracted", 1},
      {R"({"tool_name":"read_many_files","tool_input":{"include":["{a,b}.c"]}})", "metadata-only",
       "missing-or-malformed"},
      {R"({"toolCall":{"name":"view_file","args":{"AbsolutePath":"/home/u/repo/.env"}}})", "drop",
       "extracted", 1},
      {R"({"tool_name":"Grep","tool_input":{"pattern":"x","path":"src"}})", "drop",
       "not-applicable"},
      {R"({"tool_name":"shell","tool_input":{"command":["bash","-lc","cat key"],"workdir":"secret"}})",
       "drop", "extracted"},
      {R"({"tool_name":"shell","tool_input":{"command":["python3","-c","1"]}})", "metadata-only",
       "extracted"},
      {R"({"tool_name":"BashOutput","tool_input":{"bash_id":"1"}})", "metadata-only", "extracted"},
      {R"({"tool_name":"Bash","tool_input":{"command":"make"},"tool_response":{"bashEditDiff":{"changedFiles":[".env"]}}})",
       "drop", "extracted"},
      {R"({"tool_name":"WebSearch","tool_input":{"query":"secret/key"}})", "keep", "extracted"},
      {R"({"tool_name":"shell","tool_input":{"command":["apply_patch","*** Add File: .env\n+A=1"]}})",
       "drop", "extracted"},
      // Tools that nobody knows may read files too.
      {R"({"tool_name":"editor","tool_input":{"command":"view","path":".env"}})", "drop",
       "extracted"},
      {R"({"tool_name":"mcp__files__read","tool_input":{"uri":"file:///home/u/repo/secret/key"}})",
       "drop", "extracted"},
      {R"({"tool_name":"mcp__files__tree","tool_input":{"root":"."}})", "drop", "extracted"},
      {R"({"tool_name":"Task","tool_input":{"prompt":"Explain secret/key."}})", "drop",
       "extracted"},
      {R"({"tool_name":"Task","tool_input":{"prompt":"Explain src/a.c."}})", "keep", "extracted"},
      // They may search without being given a place.
      {R"({"tool_name":"mcp__x__search","tool_input":{"query":"a"},"tool_response":"secret/key:3: a"})", "drop", "extracted"},
      {R"({"tool_name":"mcp__x__search","tool_input":{"query":"a"},"tool_response":"src/a.c:3: a"})", "keep", "extracted"},
      {R"({"prompt":"What is in secret/key?"})", "keep", "unsupported-schema"},
  };
  for (const Case& c : cases) {
    const CaptureRecord record = decide_call(json::parse(c.payload));
    EXPECT_EQ(record::name(record.disposition), c.disposition) << c.payload;
    EXPECT_EQ(record::name(record.extraction_state), c.extraction) << c.payload;
    EXPECT_EQ(record.path_count, c.path_count) << c.payload;
  }
}

TEST(CaptureDecisionTest, SomeToolNamesMeanSomethingOnlyWithTheirAgent) {
  const json::Value view = json::parse(R"({"tool_name":"View","tool_input":{"path":"src/a.c"}})");
  using enum AgentKind;
  // Compares the family, because the disposition need not show which way the name was understood.
  EXPECT_EQ(decide_call(view, excluding_some(), copilot_cli).tool_family, ToolFamily::file);
  EXPECT_EQ(decide_call(view, excluding_some(), claude_code).tool_family, ToolFamily::unknown);
}

TEST(CaptureDecisionTest, WithoutReadableRulesNoToolShowsFiles) {
  const IgnorePolicy invalid(PolicyState::invalid);
  const IgnorePolicy inactive(PolicyState::inactive);
  // A file tool, a command and a search, each with a different reason to count as showing files.
  // Under active rules a search such as Grep is dropped; with invalid ones judge returns before it
  // gets that far.
  for (const char* payload :
       {R"({"tool_name":"Read","tool_input":{"file_path":"a"}})",
        R"({"tool_name":"Bash","tool_input":{"command":"ls"}})", R"({"tool_name":"Glob"})"}) {
    EXPECT_EQ(decide_call(json::parse(payload), invalid).disposition, Disposition::metadata_only);
    EXPECT_EQ(decide_call(json::parse(payload), inactive).disposition, Disposition::keep);
  }
  const json::Value search =
      json::parse(R"({"tool_name":"web_search","tool_input":{"query":"x"}})");
  // Neither of these shows files: a web search gives judge none of the signs it looks for, and a
  // prompt calls no tool, which is decided before the state is checked for being invalid.
  EXPECT_EQ(decide_call(search, invalid).disposition, Disposition::keep);
  EXPECT_EQ(decide_call(json::Object{{"prompt", "x"}}, invalid).disposition, Disposition::keep);
}

TEST(CaptureDecisionTest, TheServerAppliesRulesWithoutKnowingThem) {
  // Active, but without a single rule, as on a server that does not have the checkout.
  const IgnorePolicy unseen(PolicyState::active);
  const auto disposition = [&](const char* payload) {
    return decide_call(json::parse(payload), unseen).disposition;
  };
  // What needs no rule is still decided: a search is dropped, and a Read without a path counts as
  // malformed. "cat $X" is kept, because no rule is there that the unknown place could meet; with
  // the rules above, "cat $FILE" is metadata-only.
  EXPECT_EQ(disposition(R"({"tool_name":"Grep"})"), Disposition::drop);
  EXPECT_EQ(disposition(R"({"tool_name":"Read"})"), Disposition::metadata_only);
  EXPECT_EQ(disposition(R"({"tool_name":"Bash","tool_input":{"command":"cat $X"}})"),
            Disposition::keep);
}

TEST(CaptureRecordTest, TravelsWithTheEventOrInItsPlace) {
  const CaptureRecord record = decide_call(json::parse(R"({"tool_name":"Read","tool_input":{}})"));
  // The empty call id must leave no "tool_call_id" behind. The exact text also fixes the order and
  // spelling of the members, on which other readers of the event may depend.
  const json::Object payload = metadata_only_payload("s1", "/r", "", record);
  EXPECT_EQ(
      json::write(payload),
      R"({"session_id":"s1","cwd":"/r","tool_family":"file","tool_name":"file","_orvane_capture":)"
      R"({"version":1,"disposition":"metadata-only","policy_state":"active","tool_family":"file",)"
      R"("path_count":0,"extraction_state":"missing-or-malformed"}})");
  json::Value written = payload.at(record_member);
  EXPECT_EQ(read_capture_record(written), record);
  written.get_object()["version"] = 2;
  EXPECT_EQ(read_capture_record(written), std::nullopt);
  // Back to the valid version, so that the additional member is the only reason for the refusal.
  written.get_object()["version"] = 1;
  written.get_object()["more"] = 1;
  EXPECT_EQ(read_capture_record(written), std::nullopt);
}

}  // namespace
}  // namespace orvane::capture
