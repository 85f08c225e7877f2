/*
 * Writes a session's page as Markdown with its frontmatter, from a story that has been gathered
 * before. session_page_text fills in the fields of the write and leaves the body to body_of, which
 * adds the sections in a fixed order through Text. The form decides how prompts are told, when a
 * remark is made and which closing line is used. form_of reads that closing line to tell the form
 * of an existing body.
 */
#include "knowledge/sessions/page_text.h"

#include <fmt/format.h>
#include <iterator>

#include "base/text.h"
#include "core/observation_text.h"
#include "core/page_path.h"
#include "core/session_page.h"

namespace orvane::knowledge {
namespace {

// Of long lists, so many from either end are shown.
constexpr std::size_t shown_of_end = 250;

// Drops the fraction of a second, which the page does not show.
std::string whole_seconds(Micros time) {
  return rfc3339(time - time % micros_per_second);
}

class Text {
 public:
  template <class... Arguments>
  void add(fmt::format_string<Arguments...> form, Arguments&&... arguments) {
    fmt::format_to(std::back_inserter(text_), form, std::forward<Arguments>(arguments)...);
  }

  // `add_line` gets an item and its index.
  template <class Item, class AddLine>
  void add_list(const std::vector<Item>& items, std::string_view name, AddLine&& add_line) {
    // Nothing is left out up to 500 items. Of 501 one is: 501 - min(501, 500) = 1.
    const std::size_t omitted = items.size() - std::min(items.size(), 2 * shown_of_end);
    for (std::size_t i = 0; i < items.size(); ++i) {
      if (omitted > 0 && i == shown_of_end) {
        add("\n_... {} {} omitted from the middle (showing first {} and last {})._\n\n", omitted,
            name, shown_of_end, shown_of_end);
        // After the note at index 250 the walk goes on behind the gap. The index stays in range,
        // since something is omitted only when more than 250 items follow it.
        i += omitted;
      }
      // The index is that of the whole list, so numbered items keep their numbers across the gap.
      add_line(items[i], i);
    }
  }

  // Moves the text out, so this is the last call on a Text.
  std::string take() { return std::move(text_); }

 private:
  std::string text_;
};

// The two closing lines differ by one comma, and form_of relies on it. A change to the second
// would make existing pages of that form pass for the other.
constexpr std::string_view end_of_words = "\n_Synthesised by orvane without a language model._\n";
constexpr std::string_view end_of_titles = "\n_Synthesised by orvane, without a language model._\n";

// What may need a look, when the agent did not end as it should.
std::string_view closing_remark(const SessionStory& story, PageForm form) {
  // A recorded stop settles the matter before prompts or tools are looked at. Without a session
  // end, only the words form keeps silent when the last request is done; the titles form still
  // gives the remark.
  if (story.stopped_at) {
    return story.ended_at || (story.is_last_done && form == PageForm::words) ? ""
                          : "A stop was recorded but no session end; the session may have exited "
                            "mid-task.";
  }
  const std::string_view prompt = text::trim(story.last_prompt);
  // An open question goes before work with files, so a session with both gets the remark about the
  // prompt. Full-width and Arabic question marks count too.
  for (const std::string_view mark : {"?", "？", "؟"})
    if (prompt.ends_with(mark))
      return "Session ended without a normal stop; the final prompt was never answered.";
  const auto tool = observation_text::read_tool_title(story.last_tool);
  if (tool && tool->family == capture::ToolFamily::file)
    return "Session ended without a normal stop while working with files; the working tree may "
           "hold uncommitted or unverified changes.";
  return "";
}

// Either part may be empty: a failure of Bash without text gives "Bash: (no error text captured)",
// one without a tool just the error.
std::string failure_text(const SessionStory::Failure& failure) {
  return fmt::format("{}{}{}", failure.tool, failure.tool.empty() ? "" : ": ",
                     failure.error.empty() ? "(no error text captured)" : failure.error);
}

std::string body_of(const sessions::Session& session, const SessionStory& story, PageForm form) {
  Text text;
  text.add("# {}\n\n## Session metadata\n\n- **session_id:** `{}`\n", story.title,
           session.id.text());
  if (story.started_at) text.add("{}{}\n", session_page::beginning, whole_seconds(*story.started_at));
  if (story.ended_at) text.add("- **ended_at:** {}\n", whole_seconds(*story.ended_at));
  text.add("{}{}\n\n", session_page::event_count, story.events.size());
  if (const std::string_view remark = closing_remark(story, form); !remark.empty())
    text.add("{}\n\n", remark);

  // Sections for prompts, calls and failures appear only when there is something to tell, while
  // metadata and raw observations keep their headings even in an empty session.
  if (!story.prompts.empty()) {
    text.add("## Prompts\n\n");
    text.add_list(form == PageForm::words ? story.requests : story.prompts, "prompts", [&](const std::string& prompt, std::size_t i) {
      text.add("{}. {}\n", i + 1, prompt);
    });
    text.add("\n");
  }
  if (!story.calls.empty()) {
    text.add("## Tool calls\n\n");
    for (const auto& [tool, count] : story.calls) text.add("- `{}`: {}\n", tool, count);
    text.add("\n");
  }
  // The last failure is read only when at least one was counted.
  if (story.failed_calls > 0) {
    text.add("## Failed tool calls\n\n- **count:** {}\n- **last:** {}\n\n", story.failed_calls,
             failure_text(story.last_failure));
  }
  text.add("## Raw observations\n\n");
  text.add_list(story.events, "raw observations",
                [&](const SessionStory::Event& event, std::size_t) {
                  text.add("- `{}` @ {} — {}\n", event.kind, whole_seconds(event.at), event.title);
                });
  text.add("{}", form == PageForm::words ? end_of_words : end_of_titles);
  return text.take();
}

}  // namespace

PageForm form_of(std::string_view body) {
  // Looks through the whole body, so text added below the closing line does not hide it. A body
  // with neither line counts as words.
  return body.find(end_of_titles) == body.npos ? PageForm::words : PageForm::titles;
}

PageWrite session_page_text(const sessions::Session& session, const SessionStory& story, PageForm form) {
  json::Object frontmatter = {{"title", story.title},
                              {"session_id", session.id.text()},
                              {"agent", record::name(session.agent)},
                              {"tier", record::name(Tier::episodic)}};
  // Without a summary the key is missing rather than empty.
  if (std::string summary = summary_sentence(story); !summary.empty())
    frontmatter["summary"] = std::move(summary);
  // The path comes from the session's id alone, so a new title does not move the page.
  return {.scope = session.scope,
          .path = page_path::of_session(session.id),
          .body = body_of(session, story, form),
          .frontmatter = std::move(frontmatter),
          .tier = Tier::episodic,
          .trust = story.trust};
}

}  // namespace orvane::knowledge
