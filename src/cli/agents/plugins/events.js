// Edit by running that command again, not by hand: it owns this file.
//
// Tells orvane what happens here, one event after the other. The agent never waits long for that, and never hears of a
// failure: it has to work as well when orvane is gone.
import { spawn } from "node:child_process";

// `orvane` reads these lines again when it is upgraded, installed anew or uninstalled.
const AGENT = {{agent}};
const SERVER = {{server}}.replace(/\/+$/, "");
const DEFAULT_PROJECT_STRATEGY = {{project_strategy}};
const CAPTURE_ASSISTANT = {{keeps_answers}};

const COMMAND = {{command}}; // EVENT stands for the event's name

// Tells of one event. Gives the text that orvane has for the agent, "" when there is none.
function run({ event, payload }) {
  return new Promise((done) => {
    const end = () => done("");
    try {
      const input = JSON.stringify(payload);
      const [program, ...words] = COMMAND.map((word) => (word === "EVENT" ? event : word));
      // The work goes on when a subagent ends: only who has sent it out leaves a handoff.
      const env = payload.agent_id ? { ...process.env, ORVANE_AUTO_HANDOFF: "0" } : process.env;
      // Some agents end all their children with them, unless they are detached.
      const child = spawn(program, words, { env, stdio: ["pipe", "pipe", "ignore"], detached: true, windowsHide: true });
      child.on("error", end);
      const limit = setTimeout(() => { child.kill(); end(); }, 10_000);
      let answer = "";
      child.stdout.setEncoding("utf8").on("data", (text) => { answer += text; });
      child.on("close", () => {
        clearTimeout(limit);
        done(contextIn(answer));
      });
      for (const stream of [child.stdin, child.stdout]) stream.on("error", end);
      child.stdin.end(input);
      // None of this keeps an agent running that has nothing else to do.
      for (const part of [limit, child, child.stdin, child.stdout]) part.unref?.();
    } catch {
      end();
    }
  });
}

function contextIn(answer) {
  try {
    return String(JSON.parse(answer).hookSpecificOutput.additionalContext ?? "");
  } catch {
    return "";
  }
}

// The first is being told. One list for all copies of this file that the process has loaded.
const waiting = (globalThis[Symbol.for(`orvane.${AGENT}.waiting`)] ??= []);

function tell(event, payload) {
  const entry = { event, payload };
  entry.context = new Promise((done) => { entry.done = done; });
  if (waiting.push(entry) === 1) tellAll();
  return entry.context;
}

async function tellAll() {
  while (waiting.length > 0) {
    const [entry] = waiting;
    entry.done(await run(entry));
    waiting.shift();
  }
}

// For the agent's end. What is still waiting after this time is told quickly, without an eye on its answer.
async function finish(milliseconds) {
  await within(milliseconds, Promise.all(waiting.map((entry) => entry.context)));
  const late = waiting.splice(1);
  for (const entry of late) await within(300 / late.length, run(entry).then(entry.done));
}

// Gives nothing when it takes longer. The agent keeps running meanwhile.
function within(milliseconds, promise) {
  return new Promise((done) => {
    const limit = setTimeout(done, milliseconds);
    promise.then((value) => {
      clearTimeout(limit);
      done(value);
    });
  });
}

// Agents end when a plug-in fails, or refuse a tool.
const safely = (handler) => async (...given) => {
  try {
    return await handler(...given);
  } catch {}
};

const textIn = (content) =>
  typeof content === "string" ? content : (content ?? []).map((part) => part.text ?? "").filter(Boolean).join("\n");
