
export const OrvaneHooks = async ({ client, directory }) => {
  const sessions = new Map();

  const send = (event, id, more) => {
    const session = sessions.get(id);
    return tell(event, {
      session_id: id,
      cwd: session?.directory ?? directory,
      agent_id: session?.parentID && id,
      ...more,
    });
  };

  // New sessions have an event of their own, those that go on have none: all begin with a prompt.
  const begin = async (id) => {
    if (sessions.has(id)) return;
    const session = { answer: "", texts: {} };
    sessions.set(id, session);
    const { data } = await client.session.get({ path: { id } });
    session.directory = data?.directory;
    session.parentID = data?.parentID;
    // A subagent would take away what others have left for the session that has sent it out.
    if (!session.parentID) session.texts.atStart = send("session-start", id);
  };
  const end = (id) => {
    if (sessions.has(id)) send("session-end", id);
    sessions.delete(id);
  };

  return {
    "chat.message": safely(async ({ sessionID }, { message, parts }) => {
      await safely(begin)(sessionID);
      const prompt = textIn(parts.filter((part) => part.type === "text" && !part.synthetic));
      sessions.get(sessionID).texts.atPrompt = send("user-prompt", sessionID, { messageID: message.id, prompt });
    }),

    // The instructions are made anew for every request. The first is for the session's title.
    "experimental.chat.system.transform": safely(async ({ sessionID }, { system }) => {
      const session = sessions.get(sessionID);
      if (!session || session.parentID || system[0]?.startsWith("You are a title generator")) return;
      const texts = await within(5000, Promise.all(Object.values(session.texts)));
      system.push(...(texts ?? []).filter(Boolean));
    }),
    "experimental.text.complete": safely(({ sessionID }, { text }) => {
      if (sessions.has(sessionID)) sessions.get(sessionID).answer = text;
    }),
    "experimental.session.compacting": safely(({ sessionID }) => { send("pre-compact", sessionID); }),

    "tool.execute.before": safely(({ tool, sessionID, callID }, { args }) => {
      send("pre-tool-use", sessionID, { tool, callID, args });
    }),
    "tool.execute.after": safely(({ tool, sessionID, callID, args }, { output, content, metadata }) => {
      send("post-tool-use", sessionID, { tool, callID, args, output: output ?? textIn(content), metadata });
    }),

    event: safely(({ event: { type, properties } }) => {
      const { sessionID, part, info } = properties;
      if (type === "session.idle" && sessions.has(sessionID))
        send("stop", sessionID, { last_assistant_message: sessions.get(sessionID).answer });
      if (type === "session.deleted") end(info.id);
      // A tool that fails has no other event.
      if (type === "message.part.updated" && part.type === "tool" && part.state.status === "error") {
        const { input, error } = part.state;
        send("post-tool-use", part.sessionID, { tool: part.tool, callID: part.callID, args: input, output: error, error });
      }
    }),

    dispose: safely(async () => {
      for (const id of sessions.keys()) end(id);
      await finish(5000);
    }),
  };
};
