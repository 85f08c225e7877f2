
export default {
  id: "orvane-opencode2",
  setup: async (host) => {
    if (!host.session || !host.tool || !host.event) return; // OpenCode 1 calls it too
    const sessions = sessionsIn(host.location.directory, (sessionID) => host.session.get({ sessionID }));

    await host.session.hook("prompt", safely(({ sessionID, messageID, prompt }) =>
      sessions.prompt(sessionID, messageID, prompt.text)));
    await host.session.hook("context", safely(async ({ sessionID, system }) => {
      for (const text of await sessions.texts(sessionID)) system.push({ type: "text", text });
    }));
    await host.tool.hook("execute.before", safely(({ sessionID, tool, id, input }) => {
      sessions.send("pre-tool-use", sessionID, { tool, callID: id, args: input });
    }));
    await host.tool.hook("execute.after", safely(({ sessionID, tool, id, input, status, result, error }) => {
      const outcome =
        status === "error"
          ? { output: error.message, error: error.message }
          : { output: textIn(result.content), metadata: result.metadata };
      sessions.send("post-tool-use", sessionID, { tool, callID: id, args: input, ...outcome });
    }));

    const follow = safely(({ type, data }) => {
      const id = data.sessionID;
      if (type === "session.deleted") sessions.end(id); // maybe one from before OpenCode's last start
      const session = sessions.get(id);
      if (!session) return; // of another folder
      if (type === "session.text.ended") session.answer = data.text;
      if (type === "session.step.started") session.model = data.model.id;
      if (type === "session.step.ended") sessions.count(id, data.assistantMessageID, data.tokens, session.model);
      if (type === "session.compaction.started") sessions.send("pre-compact", id);
      const end = type.match(/^session\.execution\.(succeeded|failed|interrupted)$/)?.[1];
      if (end) session.hasFailed = end !== "succeeded";
      if (end) sessions.stop(id);
      if (type === "session.moved") sessions.move(id, data.location.directory);
    });
    const listening = new AbortController();
    safely(async () => {
      for await (const event of host.event.subscribe({ signal: listening.signal })) await follow(event);
    })();

    // Others may go on with the sessions: they don't end here.
    return async () => {
      listening.abort();
      await finish(5000);
    };
  },
};
