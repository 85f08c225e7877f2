/*
 * Puts the configured webhooks around an operation. Those whose turn is before it are asked one
 * after the other in the caller's thread, where an exception from one ends the round and reaches
 * the caller; those whose turn is after it are told from worker threads. Both rounds get their
 * webhooks from one selection that also tries former project names. An atomic count bounds the
 * deliveries under way, and a stop token shared by them is triggered when the chain goes.
 */
#include "wiki/admission.h"

#include <fmt/format.h>

#include <algorithm>
#include <memory>

#include "base/log.h"

namespace orvane {
namespace {

constexpr log::Target log_admission{"orvane_wiki::admission"};

constexpr std::size_t most_webhooks = 16;
constexpr int most_deliveries = 256;

void clean(AdmissionPage& page, const Sanitizer& sanitizer) {
  // Whatever is no object, such as null or the string "none", becomes an empty one, so later code
  // can rely on an object.
  if (!page.frontmatter.is_object()) page.frontmatter = json::Object();
  sanitizer.clean_texts(page.frontmatter);
  page.body = sanitizer.clean(page.body);
}

void report_dropped(const WebhookConfig& webhook, AdmissionOp op) {
  const std::string_view op_name = record::name(op);
  const log::Values values = {{"webhook", webhook.name}, {"op", op_name}, {"cap", most_deliveries}};
  if (webhook.blocking)
    log_admission.error("admission async queue saturated; dropping a webhook configured blocking",
                        values);
  else
    log_admission.warn("admission async queue saturated; dropping observer webhook", values);
}

}  // namespace

AdmissionChain::AdmissionChain(const std::vector<WebhookConfig>& webhooks,
                               const Sanitizer& sanitizer)
    : sanitizer_(sanitizer), workers_("orvane-webhook", most_deliveries) {
  if (webhooks.size() > most_webhooks) {
    throw AdmissionError(AdmissionError::Kind::configuration,
                         fmt::format("admission chain capped at {} webhooks, got {}", most_webhooks,
                                     webhooks.size()));
  }
  // The vector is filled only here, so the pointers that those_with hands out, also to deliveries,
  // stay valid as long as the chain.
  for (const WebhookConfig& config : webhooks) webhooks_.emplace_back(config, sanitizer);
}

AdmissionChain::~AdmissionChain() {
  // Has to come before the members go: workers_ is declared last and so destroyed first, while the
  // webhooks, the count and the stop source that deliveries use are still there.
  stop_.request_stop();
}

std::vector<const Webhook*> AdmissionChain::those_with(Webhook::Turn turn, const AdmissionContext& context) const {
  if (webhooks_.empty()) return {};
  std::vector<AdmissionContext> known = {context};
  for (const std::string& name : former_names_ ? former_names_(context) : std::vector<std::string>()) {
    AdmissionContext& former = known.emplace_back(context);
    // "work/shop" gives the workspace "work" and the project "shop"; the rest of the context stays
    // as it is now.
    former.workspace = name.substr(0, name.find('/'));
    former.project = name.substr(name.find('/') + 1);
  }
  std::vector<const Webhook*> found;
  // Goes by webhook and not by name, so one that matches under several names is found once, and
  // the configured order is kept.
  for (const Webhook& webhook : webhooks_)
    if (std::ranges::any_of(known, [&](const AdmissionContext& called) { return webhook.turn(called) == turn; }))
      found.push_back(&webhook);
  return found;
}

AdmissionPage AdmissionChain::admit_page(const AdmissionContext& context,
                                         AdmissionPage page) const {
  AdmissionRequest request{std::move(page), context};
  clean(request.page, sanitizer_);
  for (const Webhook* webhook : those_with(Webhook::Turn::before, context)) {
    webhook->ask_to_change(request);
    clean(request.page, sanitizer_);
  }
  return std::move(request.page);
}

void AdmissionChain::admit(const AdmissionContext& context, std::string path) const {
  const AdmissionRequest request{{.path = std::move(path), .frontmatter = json::Object()}, context};
  for (const Webhook* webhook : those_with(Webhook::Turn::before, context)) webhook->ask(request);
}

void AdmissionChain::notify(const AdmissionContext& context, AdmissionPage page) {
  // Whoever hears of messages gets them in one form, asked or told.
  if (is_message_or_handoff(context.op)) page.frontmatter = json::Object();
  const auto request = std::make_shared<const AdmissionRequest>(std::move(page), context);
  for (const Webhook* webhook : those_with(Webhook::Turn::after, context)) {
    // Counts first and looks afterwards, so that threads that notify at once can't pass the limit
    // together: with 256 under way the next one gets 257, takes it back and is dropped.
    if (++deliveries_ > most_deliveries) {
      --deliveries_;
      report_dropped(webhook->config(), context.op);
      continue;
    }
    workers_.run([this, webhook, request] {
      webhook->tell(*request, stop_.get_token());
      --deliveries_;
    });
  }
}

}  // namespace orvane
