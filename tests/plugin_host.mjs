// Plays the agent that loads a plug-in, with the events and arguments of the real one:
//
//   node plugin_host.mjs AGENT FILE FOLDER SESSION
//
// One prompt, a tool call, a subagent with a prompt of its own, an answer, the end. Prints what the model was told,
// and what the subagent's was told.
import { pathToFileURL } from "node:url";

const [agent, file, folder, session] = process.argv.slice(2);
const plugin = await import(pathToFileURL(file));
const subagent = `${session}-sub`;
const told = { main: "", sub: "" };
const input = { command: "ls" };
const prompts = [[session, "Where is the cache?"], [subagent, "Look into db."]];

const hosts = {
  async "open-code"() {
    const info = (id) => ({ id, directory: folder, ...(id === subagent && { parentID: session }) });
    const client = { session: { get: async ({ path }) => ({ data: info(path.id) }) } };
    const on = await Object.values(plugin)[0]({ client, directory: folder });
    const ask = async (sessionID, text) => {
      await on["chat.message"]({ sessionID }, { message: { id: "m" }, parts: [{ type: "text", text }] });
      const system = [];
      await on["experimental.chat.system.transform"]({ sessionID }, { system });
      return system.join();
    };
    told.main = await ask(...prompts[0]);
    await on["tool.execute.before"]({ tool: "bash", sessionID: session, callID: "c" }, { args: input });
    await on["tool.execute.after"]({ tool: "bash", sessionID: session, callID: "c", args: input }, { output: "db" });
    told.sub = await ask(...prompts[1]);
    await on["experimental.text.complete"]({ sessionID: session }, { text: "In db." });
    await on.event({ event: { type: "session.idle", properties: { sessionID: session } } });
    await on.dispose();
  },

  async opencode2() {
    const hooks = {}, events = [];
    const hook = async (name, handler) => { hooks[name] = handler; };
    const get = async ({ sessionID }) => ({ id: sessionID, ...(sessionID === subagent && { parentID: session }) });
    let end;
    const ended = new Promise((done) => { end = done; });
    const unload = await plugin.default.setup({
      session: { hook, get }, tool: { hook }, location: { directory: folder },
      event: { subscribe: async function* () { await ended; yield* events; } },
    });
    const ask = async (sessionID, text) => {
      await hooks.prompt({ sessionID, messageID: "m", prompt: { text } });
      const system = [];
      await hooks.context({ sessionID, system });
      return system.map((part) => part.text).join();
    };
    told.main = await ask(...prompts[0]);
    await hooks["execute.before"]({ sessionID: session, tool: "shell", id: "c", input });
    const result = { content: [{ type: "text", text: "db" }] };
    await hooks["execute.after"]({ sessionID: session, tool: "shell", id: "c", input, status: "completed", result });
    told.sub = await ask(...prompts[1]);
    const isMoved = session.endsWith("-moved");
    events.push({ type: "session.execution.succeeded", data: { sessionID: session } },
                isMoved ? { type: "session.moved", data: { sessionID: session, location: { directory: `${folder}/next` } } }
                        : { type: "session.deleted", data: { sessionID: session } });
    end();
    await new Promise(setImmediate);
    await unload();
  },

  async pi() {
    const agents = [{ kind: "sub", id: "Looker", sessionFile: subagent }];
    const load = (id) => {
      const handlers = [];
      const context = { cwd: folder, sessionManager: { getSessionId: () => id, getSessionFile: () => id, getEntries: () => [] } };
      plugin.default({
        on: (name, handler) => handlers.push([name, handler]),
        registerTool: (tool) => {
          told.tools = (told.tools ?? 0) + 1;
          if (tool.name.includes("handoff")) return;  // it would take what the session is to be told
          tool.execute("c", {}, undefined, undefined, context).catch(() => {});
        },
        pi: { AgentRegistry: { global: () => ({ list: () => agents }) } },
      });
      return async (name, event) => {
        let text = "";
        for (const [each, handler] of handlers)
          if (each === name) text += (await handler(event, context))?.message?.content ?? "";
        return text;
      };
    };
    const emit = load(session), emitOfSubagent = load(subagent);
    await emit("session_start", { reason: "startup" });
    const ask = async (to, [, prompt]) => {
      const text = await to("before_agent_start", { prompt });
      await to("message_start", { message: { role: "user", content: [{ type: "text", text: prompt }] } });
      return text;
    };
    told.main = await ask(emit, prompts[0]);
    await emit("tool_call", { toolName: "bash", toolCallId: "c", input });
    await emit("tool_result", { toolName: "bash", toolCallId: "c", input, content: [{ type: "text", text: "db" }], isError: false });
    await emitOfSubagent("session_start", {});
    told.sub = await ask(emitOfSubagent, prompts[1]);
    const isSteered = session.endsWith("-steered"); // and stopped then
    if (isSteered) await emit("message_start", { message: { role: "user", content: "Only the small one." } });
    await emit("agent_end", { messages: [{ role: "assistant", content: "In db.", ...(isSteered && { stopReason: "aborted" }) }] });
    await emit("session_shutdown", { reason: "quit" });
  },

  async openclaw() {
    const handlers = {};
    plugin.default.register({ on: (name, handler) => { handlers[name] = handler; }, config: {} });
    const context = { sessionId: session, workspaceDir: folder };
    const emit = (name, event, more) => handlers[name](event, { ...context, ...more });
    await emit("session_start", {});
    told.main = (await emit("before_prompt_build", { prompt: prompts[0][1] }))?.prependContext ?? "";
    await emit("before_tool_call", { toolName: "exec", toolCallId: "c", params: input });
    await emit("after_tool_call", { toolName: "exec", toolCallId: "c", params: input, result: { content: [{ type: "text", text: "db" }] } });
    const of = { sessionId: subagent, sessionKey: "agent:main:subagent:1" };
    told.sub = (await emit("before_prompt_build", { prompt: prompts[1][1] }, of))?.prependContext ?? "";
    await emit("agent_end", { success: true });
    await emit("session_end", {});
  },
};
hosts.omp = hosts.pi;

await hosts[agent]();
console.log(JSON.stringify(told));
process.exit(0); // as agents do
