
import { definePluginEntry } from "openclaw/plugin-sdk/plugin-entry";

// OpenClaw loads this file twice in one process, and spreads the events over both.
const sessions = (globalThis[Symbol.for("orvane.openclaw.sessions")] ??= new Map());

const firstText = (...values) => values.find((value) => typeof value === "string" && value.trim()) ?? "";

function textFrom(value) {
  if (typeof value === "string") return value;
  if (Array.isArray(value)) return value.map(textFrom).filter(Boolean).join("\n\n").trim();
  const text = firstText(value?.text, value?.content, value?.prompt);
  if (text) return text;
  if (Array.isArray(value?.content)) return textFrom(value.content);
  return value === undefined || value === null ? "" : JSON.stringify(value);
}

export default definePluginEntry({
  id: "orvane",
  name: "orvane",
  description: "Capture OpenClaw lifecycle events into orvane.",
  register(api) {
    const on = (name, handler) =>
      api.on(name, safely((event, context = {}) => {
        const id = firstText(context.sessionId, context.sessionKey, event.sessionId, event.sessionKey);
        const isNew = !sessions.has(id);
        if (isNew) sessions.set(id, {});
        const session = sessions.get(id);
        // Only some events name the folder.
        session.folder = firstText(context.workspaceDir, context.cwd, event.cwd, event.workspaceDir, session.folder);
        session.folder ||= api.runtime?.agent?.resolveAgentWorkspaceDir(api.config, context.agentId);
        const isSubagent = firstText(context.sessionKey, event.sessionKey).includes("subagent:");
        const send = (kind, more) =>
          tell(kind, {
            sessionID: id,
            cwd: session.folder,
            agent_id: isSubagent ? id : undefined,
            agentID: context.agentId,
            runID: context.runId ?? event.runId,
            jobID: context.jobId,
            ...more,
          });
        // A subagent would take away what others have left for the session that has sent it out.
        if (isNew && !isSubagent) session.fromOthers = send("session-start", { reason: event.reason });
        return handler(event, send, session, id);
      }));

    on("session_start", () => {});
    on("before_prompt_build", async (event, send, session) => {
      const prompt = textFrom(event.prompt ?? event.userPrompt ?? event.message ?? event.messages?.at(-1));
      if (prompt) send("user-prompt", { prompt }); // OpenClaw also runs without one
      const text = session.fromOthers && (await within(5000, session.fromOthers));
      if (text === undefined) return; // what is late comes with the next prompt
      session.fromOthers = undefined;
      if (text) return { prependContext: text };
    });

    const call = (event) => ({
      tool: event.toolName,
      toolKind: event.toolKind,
      callID: event.toolCallId,
      args: event.params,
    });
    on("before_tool_call", (event, send) => { send("pre-tool-use", call(event)); });
    on("after_tool_call", (event, send) => {
      const output = textFrom(event.result ?? event.output ?? event.content);
      const exitCode = event.result?.details?.exitCode;
      send("post-tool-use", { ...call(event), output, exitCode, error: event.error, durationMs: event.durationMs });
    });

    on("before_compaction", (event, send, session) => {
      if (Date.now() - (session.compactedAt ?? 0) < 1000) return; // told more than once
      session.compactedAt = Date.now();
      send("pre-compact", { reason: event.reason });
    });
    on("agent_end", async (event, send) => {
      send("stop", { success: event.success });
      await finish(2000);
    });
    on("session_end", async (event, send, _session, id) => {
      send("session-end", { reason: event.reason });
      sessions.delete(id); // the next one may have the same id
      await finish(2000);
    });
  },
});
