
export const OrvaneHooks = async ({ client, directory }) => {
  const sessions = sessionsIn(directory, async (id) => (await client.session.get({ path: { id } })).data);

  return {
    "chat.message": safely(async ({ sessionID }, { message, parts }) => {
      const prompt = textIn(parts.filter((part) => part.type === "text" && !part.synthetic));
      await sessions.prompt(sessionID, message.id, prompt);
    }),
    "experimental.chat.system.transform": safely(async ({ sessionID }, { system }) => {
      if (system[0]?.startsWith("You are a title generator")) return;
      system.push(...(await sessions.texts(sessionID)));
    }),
    "experimental.text.complete": safely(({ sessionID }, { text }) => { sessions.get(sessionID).answer = text; }),
    "experimental.session.compacting": safely(({ sessionID }) => { sessions.send("pre-compact", sessionID); }),

    "tool.execute.before": safely(({ tool, sessionID, callID }, { args }) => {
      sessions.send("pre-tool-use", sessionID, { tool, callID, args });
    }),
    "tool.execute.after": safely(({ tool, sessionID, callID, args }, { output, content, metadata }) => {
      const result = { output: output ?? textIn(content), metadata };
      sessions.send("post-tool-use", sessionID, { tool, callID, args, ...result });
    }),

    event: safely(({ event: { type, properties } }) => {
      const { sessionID, part, info } = properties;
      if (type === "message.updated" && info.role === "assistant" && info.time.completed)
        sessions.count(info.sessionID, info.id, info.tokens, info.modelID);
      if (type === "message.removed") sessions.remove(sessionID, properties.messageID);
      if (type === "session.error" && sessions.get(sessionID)) sessions.get(sessionID).hasFailed = true;
      if (type === "session.idle") sessions.stop(sessionID);
      if (type === "session.deleted") sessions.end(info.id);
      // A tool that fails has no other event.
      if (type === "message.part.updated" && part.type === "tool" && part.state.status === "error") {
        const { input, error } = part.state;
        const call = { tool: part.tool, callID: part.callID, args: input };
        sessions.send("post-tool-use", part.sessionID, { ...call, output: error, error });
      }
    }),

    dispose: safely(async () => {
      sessions.endAll();
      await finish(5000);
    }),
  };
};
