
// Pi and Oh My Pi have the same events. The first prompt waits for `arriving`, and for what others have left.
function follow(pi, arriving = Promise.resolve()) {
  let fromOthers = "";

  // Oh My Pi's subagents run through here too, each with a session of its own.
  const subagentOf = (context) => {
    const file = context.sessionManager.getSessionFile();
    const agents = pi.pi?.AgentRegistry?.global().list() ?? [];
    return agents.find((agent) => agent.kind === "sub" && agent.sessionFile === file);
  };
  const place = (context) => ({
    session_id: context.sessionManager.getSessionId(),
    transcript_path: context.sessionManager.getSessionFile(),
    cwd: context.cwd,
    agent_id: subagentOf(context)?.id,
  });
  const on = (name, event, payloadOf) =>
    pi.on(name, safely((from, context) => {
      // Oh My Pi reports a call of an MCP tool twice: as `write` to xd://TOOL, and as the tool itself.
      if (from.willContinue || String(from.input?.path).startsWith("xd://")) return;
      tell(event, { ...place(context), ...payloadOf(from, context) });
    }));

  pi.on("session_start", safely((from, context) => {
    const at = place(context);
    if (at.agent_id) return; // it would take away what others have left for the session
    const told = tell("session-start", { ...at, source: from.reason }).then((text) => { fromOthers = text; });
    arriving = Promise.all([arriving, told]);
  }));
  // Also what was typed while the agent worked, once it gets to read that.
  pi.on("message_start", safely(({ message }, context) => {
    if (message.role === "user" && !message.synthetic) tell("user-prompt", { ...place(context), prompt: textIn(message.content) });
  }));
  pi.on("before_agent_start", safely(async () => {
    await within(5000, arriving);
    arriving = Promise.resolve(); // what is late comes with a later prompt
    const content = fromOthers;
    fromOthers = "";
    if (content) return { message: { customType: "orvane-handoff", content, display: false, attribution: "agent" } };
  }));

  const call = (from) => ({ tool: from.toolName, callID: from.toolCallId, args: from.input });
  on("tool_call", "pre-tool-use", call);
  on("tool_result", "post-tool-use", (from) => ({ ...call(from), output: textIn(from.content), isError: from.isError }));

  let compacted = 0; // several events tell of the same compaction
  pi.on("session_before_compact", safely((from, context) => {
    if (Date.now() - compacted < 1000) return;
    compacted = Date.now();
    tell("pre-compact", { ...place(context), trigger: from.reason });
  }));

  on("agent_end", "stop", (from, context) => {
    const answer = from.messages.findLast((message) => message.role === "assistant");
    const isCutOff = answer?.stopReason === "aborted" || answer?.stopReason === "error";
    return {
      ...(isCutOff ? { hook_event_name: "Interrupt" } : { last_assistant_message: textIn(answer?.content) }),
      _orvane_usage: usageOf(context),
    };
  });
  on("session_shutdown", "session-end", (from, context) => ({ reason: from.reason, _orvane_usage: usageOf(context) }));
  // Oh My Pi waits for two seconds, no longer.
  pi.on("session_shutdown", safely((_, context) => subagentOf(context) ? undefined : finish(1500)));
}

// Tokens that the session has taken so far.
function usageOf(context) {
  const total = { input_tokens: 0, output_tokens: 0, cache_read_tokens: 0, cache_write_tokens: 0 };
  let model;
  for (const entry of context.sessionManager.getEntries()) {
    const usage = entry.message?.usage ?? entry.usage;
    if (!usage) continue;
    total.input_tokens += usage.input ?? 0;
    total.output_tokens += usage.output ?? 0;
    total.cache_read_tokens += usage.cacheRead ?? 0;
    total.cache_write_tokens += usage.cacheWrite ?? 0;
    model = entry.message?.model ?? model;
  }
  return { ...total, model };
}
