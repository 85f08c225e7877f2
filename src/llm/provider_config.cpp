/*
 * Ties each kind of provider to its main name, the other spellings listed for it and a line that
 * describes it.
 */
#include "llm/provider_config.h"

namespace orvane::llm {

// The parameter has no name because only its type matters: it picks this overload of names_of. A
// new ProviderKind needs an entry here and a place in `provider_names`, and the compiler checks
// neither.
const record::Names& names_of(ProviderKind) {
  using enum ProviderKind;
  // Built by the first call and kept until the program ends, so callers may hold on to the
  // reference.
  static const record::Names names(
      "ProviderKind",
      {
          {anthropic, "anthropic", {}, "Anthropic Messages API"},
          {anthropic_oauth,
           "anthropic-oauth",
           {"anthropic_oauth"},
           "Anthropic Messages API using a Claude subscription OAuth token"},
          {openai, "openai", {}, "OpenAI Chat Completions"},
          {gemini, "gemini", {"google"}, "Google Gemini (Generative Language API)"},
          {vertex,
           "vertex",
           {"vertex-ai", "vertex_ai"},
           "Google Gemini through Vertex AI (Google Cloud billing, `gcloud` credentials)"},
          {openai_compat,
           "openai-compat",
           {"openai_compat"},
           "OpenAI-compatible local (Ollama, vLLM, LM Studio)"},
          {openai_oauth, "openai-oauth", {"openai_oauth"}, "OpenAI ChatGPT/Codex OAuth backend"},
          {codex, "codex", {}, "Reuse Codex CLI authentication and delegated refresh"},
          {copilot, "copilot", {"github-copilot", "github_copilot"}, "GitHub Copilot Chat backend"},
          {opencode,
           "opencode",
           {"opencode-zen", "opencode_zen"},
           "OpenCode cloud API (Go by default; ORVANE_LLM_BASE_URL selects Zen)"},
          {cursor,
           "cursor",
           {},
           "Cursor subscription via the logged-in `agent` CLI (`--print --mode ask`)"},
      });
  return names;
}

}  // namespace orvane::llm
