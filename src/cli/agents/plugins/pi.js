import { createInterface } from "node:readline";

// How the memory's tools are shown: "direct", or one by one behind a tool of Pi's own ("codemode", "deferred").
const TOOLS = {{tools}};

// Talks with the memory for one session, through `orvane mcp-bridge`: it has the server's token, and looks who listens
// there before it sends it.
class Bridge {
  calls = 0;
  waiting = new Map();

  constructor(session) {
    this.session = session;
    const [program, ...words] = COMMAND.slice(0, COMMAND.indexOf("hook"));
    words.push("mcp-bridge", "--agent", AGENT, "--server-url", `${SERVER}/mcp?flavor=moonshot`);
    const token = COMMAND[COMMAND.indexOf("--auth-token") + 1 || COMMAND.length];
    const env = { ...process.env, PI_SESSION_ID: session, ...(token && { ORVANE_AUTH_TOKEN: token, ORVANE_SERVER_URL: SERVER }) };
    this.child = spawn(program, words, { env, stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
    for (const part of [this.child, this.child.stdin]) part.on("error", () => this.end());
    this.child.on("close", () => this.end());
    createInterface({ input: this.child.stdout }).on("line", safely((line) => this.receive(JSON.parse(line))));
    this.keepRunning(false);
  }

  // Pi ends when nothing is left to do, and must not do so before an answer has come.
  keepRunning(isAsked) {
    for (const part of [this.child, this.child.stdin, this.child.stdout]) isAsked ? part.ref?.() : part.unref?.();
  }

  receive({ id, error, result }) {
    this.settle(id, (asked) => (error ? asked.fail(new Error(error.message)) : asked.done(result)));
  }

  settle(id, tell) {
    const asked = this.waiting.get(id);
    this.waiting.delete(id);
    if (this.waiting.size === 0) this.keepRunning(false);
    if (asked) tell(asked);
  }

  end() {
    if (bridge === this) bridge = undefined; // the next question starts another one
    this.child.stdin.end();
    for (const id of [...this.waiting.keys()]) this.settle(id, (asked) => asked.fail(new Error("orvane's server does not answer")));
  }

  send(message) {
    this.child.stdin.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  }

  request(method, params, signal) {
    const id = ++this.calls;
    return new Promise((done, fail) => {
      this.waiting.set(id, { done, fail });
      this.keepRunning(true);
      signal?.addEventListener("abort", () => {
        if (!this.waiting.has(id)) return;
        this.send({ method: "notifications/cancelled", params: { requestId: id } });
        this.settle(id, (asked) => asked.fail(signal.reason));
      }, { once: true });
      this.send({ id, method, params });
    });
  }
}

let bridge;

// Pi goes from one session to the next in the same process.
async function ask(session, method, params, signal) {
  if (bridge?.session !== session) {
    bridge?.end();
    bridge = new Bridge(session);
    const clientInfo = { name: "orvane-pi-extension", version: "0.0.0" };
    bridge.ready = bridge.request("initialize", { protocolVersion: "2025-03-26", capabilities: {}, clientInfo }, signal);
    bridge.ready.then(() => bridge?.send({ method: "notifications/initialized" }), () => {});
  }
  const { ready } = bridge;
  const asked = bridge;
  await ready;
  return asked.request(method, params, signal);
}

async function offerTools(pi, session) {
  const { tools } = await ask(session, "tools/list", {}, AbortSignal.timeout(10_000));

  const isDirect = (tool) => !TOOLS.direct || TOOLS.direct.includes(tool.name);
  const hasHidden = TOOLS.direct && !tools.every(isDirect);
  const guide = tools.filter(isDirect).find((tool) => tool.name === "memory_query") ?? tools.find(isDirect) ?? tools[0];
  for (const tool of tools) {
    const { description, parameters } = described(tool);
    pi.registerTool({
      name: tool.name,
      label: tool.name,
      description,
      parameters,
      exposure: isDirect(tool) ? TOOLS.exposure : "deferred",
      ...(hasHidden && tool === guide ? { promptGuidelines: [
        "Additional orvane tools are deferred; use tool_search to discover and load them when needed.",
      ] } : {}),
      async execute(_id, args, signal, _onUpdate, context) {
        // By its session the server knows the project.
        const session = context.sessionManager.getSessionId();
        const result = await ask(session, "tools/call", { name: tool.name, arguments: args }, signal);
        if (result.isError) throw new Error(textIn(result.content));
        return { content: result.content, details: {} };
      },
    });
  }
  // Pi offers neither by itself, and without it nobody finds the others.
  const finder = TOOLS.exposure === "codemode" ? "codemode" : hasHidden && "tool_search";
  if (finder && pi.getActiveTools) pi.setActiveTools([...new Set([...pi.getActiveTools(), finder])]);
}

// With the texts that the user has chosen. Parameters without one are not shown.
function described(tool) {
  const chosen = TOOLS.overrides[tool.name] ?? {};
  const parameters = tool.inputSchema ?? { type: "object", properties: {} };
  const properties = Object.entries(parameters.properties ?? {})
    .filter(([name]) => !chosen.params || name in chosen.params)
    .map(([name, schema]) => [name, { ...schema, ...(chosen.params && { description: chosen.params[name] }) }]);
  return {
    description: chosen.description ?? tool.description ?? tool.name,
    parameters: { ...parameters, properties: Object.fromEntries(properties) },
  };
}

export default function (pi) {
  const offered = new Promise((done) => {
    pi.on("session_start", (_, context) => {
      offerTools(pi, context.sessionManager.getSessionId()).catch(() => console.error("[orvane] the server does not answer: no memory tools")).then(done);
    });
  });
  follow(pi, offered);
}
