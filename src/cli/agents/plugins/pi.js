
import { readFileSync } from "node:fs";

// How the memory's tools are shown: "direct", or one by one behind a tool of Pi's own ("codemode", "deferred").
const TOOLS = {{tools}};

// Talks with the server's MCP endpoint.
const server = {
  session: undefined,
  calls: 0,

  headers() {
    let token = {{token}} ?? process.env.ORVANE_AUTH_TOKEN?.trim();
    try {
      token ||= readFileSync({{token_file}}, "utf8").trim();
    } catch {}
    return {
      "Content-Type": "application/json",
      Accept: "application/json, text/event-stream",
      "X-Orvane-Client": AGENT,
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...(this.session ? { "Mcp-Session-Id": this.session } : {}),
    };
  },

  async request(method, params, { signal, headers } = {}) {
    const isNotification = method.startsWith("notifications/");
    const id = isNotification ? {} : { id: ++this.calls };
    const answer = await fetch(`${SERVER}/mcp?flavor=moonshot`, {
      method: "POST",
      redirect: "error", // the token is for this server only
      signal,
      headers: { ...this.headers(), ...headers },
      body: JSON.stringify({ jsonrpc: "2.0", ...id, method, params }),
    });
    this.session = answer.headers.get("mcp-session-id") ?? this.session;
    const text = await answer.text();
    if (!answer.ok) throw new Error(`orvane answered ${answer.status}: ${text}`);
    if (isNotification) return;
    // A stream of events ends with the answer.
    const message = JSON.parse(text.split("\n").findLast((line) => line.startsWith("data: {"))?.slice(6) ?? text);
    if (message.error) throw new Error(message.error.message);
    return message.result;
  },
};

async function offerTools(pi) {
  const soon = { signal: AbortSignal.timeout(10_000) };
  const clientInfo = { name: "orvane-pi-extension", version: "0.0.0" };
  await server.request("initialize", { protocolVersion: "2025-03-26", capabilities: {}, clientInfo }, soon);
  await server.request("notifications/initialized", {}, soon);
  const { tools } = await server.request("tools/list", {}, soon);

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
        const headers = { "X-Memory-Actor-Session-Id": context.sessionManager.getSessionId() };
        const result = await server.request("tools/call", { name: tool.name, arguments: args }, { signal, headers });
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
    pi.on("session_start", () => {
      offerTools(pi).catch(() => console.error("[orvane] the server does not answer: no memory tools")).then(done);
    });
  });
  follow(pi, offered);
}
