
export default {
  id: "orvane-opencode2",
  setup: async (host) => {
    if (!host.session || !host.tool || !host.event) return; // OpenCode 1 calls it too
    const sessions = new Map();

    const send = (event, id, more) =>
      tell(event, {
        session_id: id,
        cwd: host.location.directory,
        agent_id: sessions.get(id)?.parentID && id,
        ...more,
      });

    // The first session has begun before this file is loaded: all begin with a prompt.
    const begin = async (id) => {
      if (sessions.has(id)) return;
      const session = { answer: "", texts: {} };
      sessions.set(id, session);
      session.parentID = (await host.session.get({ sessionID: id }))?.parentID;
      // A subagent would take away what others have left for the session that has sent it out.
      if (!session.parentID) session.texts.atStart = send("session-start", id);
    };

    await host.session.hook("prompt", safely(async ({ sessionID, messageID, prompt }) => {
      await safely(begin)(sessionID);
      sessions.get(sessionID).texts.atPrompt = send("user-prompt", sessionID, { messageID, prompt: prompt.text });
    }));
    await host.session.hook("context", safely(async ({ sessionID, system }) => {
      const session = sessions.get(sessionID);
      if (!session || session.parentID) return;
      const texts = await within(5000, Promise.all(Object.values(session.texts)));
      for (const text of texts ?? []) if (text) system.push({ type: "text", text });
    }));
    await host.tool.hook("execute.before", safely(({ sessionID, tool, id, input }) => {
      send("pre-tool-use", sessionID, { tool, callID: id, args: input });
    }));
    await host.tool.hook("execute.after", safely(({ sessionID, tool, id, input, status, result, error }) => {
      const outcome =
        status === "error"
          ? { output: error.message, error: error.message }
          : { output: textIn(result.content), metadata: result.metadata };
      send("post-tool-use", sessionID, { tool, callID: id, args: input, ...outcome });
    }));

    const follow = ({ type, data }) => {
      const session = sessions.get(data?.sessionID);
      if (!session) return; // of another directory
      if (type === "session.text.ended") session.answer = data.text;
      if (type === "session.compaction.started") send("pre-compact", data.sessionID);
      if (/^session\.execution\.(succeeded|failed|interrupted)$/.test(type))
        send("stop", data.sessionID, { last_assistant_message: session.answer });
      if (type === "session.deleted") {
        send("session-end", data.sessionID);
        sessions.delete(data.sessionID);
      }
    };
    const listening = new AbortController();
    safely(async () => {
      for await (const event of host.event.subscribe({ signal: listening.signal })) await safely(follow)(event);
    })();

    // Others may go on with these sessions: they don't end with us.
    return async () => {
      listening.abort();
      await finish(5000);
    };
  },
};
