#include "core/secrets/token_forms.h"

namespace orvane::secrets {
namespace {

// The vendor, and how its tokens look.
constexpr const char* forms[][2] = {
    {"age", "AGE-SECRET-KEY-1[A-Z0-9]{40,}"},
    {"Airtable", R"(pat[A-Za-z0-9]{14}\.[0-9a-f]{40,})"},
    {"Artifactory", "AKCp[A-Za-z0-9]{40,}"},
    {"Atlassian", "AT(?:ATT|CTT)3[A-Za-z0-9_=-]{20,}"},
    {"Braintree", R"(access_token\$(?:production|sandbox)\$[a-z0-9]{16}\$[0-9a-f]{32})"},
    {"Brevo", "xkeysib-[0-9a-f]{32,}"},
    {"Buildkite", "bk[a-z]{2}_[A-Za-z0-9]{30,}"},
    {"Cerebras", "csk-[a-z0-9]{30,}"},
    {"CircleCI", "CCIPAT_[A-Za-z0-9_]{20,}"},
    {"crates.io", "cio[A-Za-z0-9]{32}"},
    {"Databricks", "dapi[0-9a-f]{32}"},
    {"Docker", "dckr_(?:pat|oat)_[A-Za-z0-9_-]{20,}"},
    {"Doppler", R"(dp\.(?:pt|st|ct|sa)\.[A-Za-z0-9._-]{20,})"},
    {"Discord", R"([MNO][A-Za-z0-9_-]{23,27}\.[A-Za-z0-9_-]{6}\.[A-Za-z0-9_-]{27,})"},
    {"EasyPost", "EZ[AT]K[A-Za-z0-9]{50,}"},
    {"Figma", "figd_[A-Za-z0-9_-]{20,}"},
    {"Firecrawl", R"(fc-[0-9a-f]{32}\b)"},
    {"Fly.io", R"((?:fo1_[A-Za-z0-9_-]{30,}|fm[12][ar]?_[A-Za-z0-9+/=_-]{30,}))"},
    {"Google", R"((?:ya29\.[A-Za-z0-9_.-]{20,}|GOCSPX-[A-Za-z0-9_-]{20,}))"},
    {"Grafana", "gl(?:sa|c|a)_[A-Za-z0-9_=+/]{20,}"},
    {"Groq", "gsk_[A-Za-z0-9]{20,}"},
    {"Heroku", "HRKU-[A-Za-z0-9_-]{30,}"},
    {"HubSpot", "pat-(?:na|eu|ap)[0-9]-[0-9a-f-]{30,}"},
    {"Jina", "jina_[A-Za-z0-9_-]{30,}"},
    {"LangSmith", "lsv2_(?:pt|sk)_[0-9a-f]{32}_[0-9a-f]{10}"},
    {"Linear", "lin_(?:api|oauth)_[A-Za-z0-9]{20,}"},
    {"Mailgun", R"(key-[0-9a-f]{32}\b)"},
    {"Neon", "napi_[a-z0-9]{40,}"},
    {"Netlify", "nfp_[A-Za-z0-9]{20,}"},
    {"New Relic", "NRAK-[A-Z0-9]{20,}"},
    {"Notion", "(?:ntn_[A-Za-z0-9]{20,}|secret_[A-Za-z0-9]{40,})"},
    {"NuGet", "oy2[a-z0-9]{43}"},
    {"NVIDIA", "nvapi-[A-Za-z0-9_-]{20,}"},
    {"Perplexity", "pplx-[A-Za-z0-9]{20,}"},
    {"Pinecone", "pcsk_[A-Za-z0-9_]{30,}"},
    {"PlanetScale", "pscale_(?:tkn|pw|oauth)_[A-Za-z0-9_.-]{20,}"},
    {"PostHog", "ph[cx]_[A-Za-z0-9]{30,}"},
    {"Postman", "PMAK-[0-9a-f]{20,}-[0-9a-f]{20,}"},
    {"Pulumi", "pul-[0-9a-f]{40}"},
    {"Replicate", "r8_[A-Za-z0-9]{20,}"},
    {"Resend", "re_[A-Za-z0-9]{6,12}_[A-Za-z0-9]{20,}"},
    {"RubyGems", "rubygems_[0-9a-f]{32,}"},
    {"Sentry", "sntry[su]_[A-Za-z0-9_=/+-]{20,}"},
    {"Shippo", "shippo_(?:live|test)_[0-9a-f]{32,}"},
    {"Slack", "xox[cd]-[A-Za-z0-9%+/=-]{20,}"},
    {"SonarQube", "sq[pua]_[0-9a-f]{40}"},
    {"Square", "sq0(?:atp|csp)-[A-Za-z0-9_-]{20,}"},
    {"Stripe", "(?:[sr]k_test_[A-Za-z0-9]{16,}|whsec_[A-Za-z0-9+/=]{20,})"},
    {"Supabase", "(?:sbp_[0-9a-f]{32,}|sb_secret_[A-Za-z0-9_-]{20,})"},
    {"Tailscale", "tskey-[a-z]+-[A-Za-z0-9-]{20,}"},
    {"Tavily", "tvly-[A-Za-z0-9-]{20,}"},
    {"Terraform", R"([A-Za-z0-9]{14}\.atlasv1\.[A-Za-z0-9_-]{40,})"},
    {"Together", "tgp_v1_[A-Za-z0-9_-]{30,}"},
    {"xAI", "xai-[A-Za-z0-9]{20,}"},
};

}  // namespace

std::string forms_of_tokens() {
  std::string expression;
  for (const auto& [vendor, form] : forms) (expression += expression.empty() ? R"(\b(?:)" : "|") += form;
  return expression + ")";
}

}  // namespace orvane::secrets
