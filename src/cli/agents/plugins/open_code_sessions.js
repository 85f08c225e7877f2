
// The sessions of both versions of OpenCode. `find` gives what it knows of one.
function sessionsIn(folder, find) {
  const sessions = new Map();

  const send = (event, id, more) => {
    const session = sessions.get(id);
    return tell(event, {
      session_id: id,
      cwd: session?.directory ?? folder,
      agent_id: session?.parentID && id,
      _orvane_taken_back: session?.takenBack.splice(0),
      ...more,
    });
  };
  // Keeps what orvane has for the session, once it comes.
  const listen = (session, moment, context) => {
    const told = context.then((text) => { session.texts[moment] = text; });
    session.arriving = Promise.all([session.arriving, told]);
  };
  // Not every session has an event for its beginning, but all have a prompt.
  const begin = safely(async (id) => {
    if (sessions.has(id)) return;
    const session = { answer: "", texts: {}, calls: new Map(), prompts: new Map(), takenBack: [] };
    sessions.set(id, session);
    const { directory, parentID } = await find(id);
    Object.assign(session, { directory, parentID });
    // A subagent would take away what others have left for the session that has sent it out.
    if (!parentID) listen(session, "start", send("session-start", id));
  });

  return {
    send,
    get: (id) => sessions.get(id),

    async prompt(id, messageID, prompt) {
      await begin(id);
      Object.assign(sessions.get(id), { answer: "", hasFailed: false });
      sessions.get(id).prompts.set(messageID, new Date().toISOString());
      listen(sessions.get(id), "prompt", send("user-prompt", id, { messageID, prompt }));
    },

    // Its user has taken it back, and asked something else.
    remove(id, messageID) {
      const session = sessions.get(id);
      const typed = session?.prompts.get(messageID);
      if (typed) session.takenBack.push(typed); // the next event tells it
    },

    // For the next request to the model. It is made anew each time.
    async texts(id) {
      const session = sessions.get(id);
      if (!session || session.parentID) return [];
      await within(5000, Promise.resolve(session.arriving));
      session.arriving = undefined; // a later request does not wait again
      return Object.values(session.texts).filter(Boolean);
    },

    // Of one answer of the model.
    count(id, messageID, tokens, model) {
      sessions.get(id)?.calls.set(messageID, {
        call_id: messageID,
        input_tokens: tokens.input,
        output_tokens: tokens.output,
        cache_write_tokens: tokens.cache.write,
        cache_read_tokens: tokens.cache.read,
        model,
      });
    },

    stop(id) {
      const session = sessions.get(id);
      if (!session) return;
      const calls = [...session.calls.values()].slice(-256);
      session.calls.clear();
      const end = session.hasFailed // or its user has stopped it
        ? { hook_event_name: "Interrupt" }
        : { last_assistant_message: session.answer };
      send("stop", id, { ...end, _orvane_usage_calls: calls });
    },

    // It goes on in another folder, where it is another plug-in's.
    move(id, to) {
      const from = sessions.get(id).directory ?? folder;
      send("session-start", id, { cwd: to, session_moved: true, session_moved_from_cwd: from });
      sessions.delete(id);
    },

    end(id) {
      send("session-end", id);
      sessions.delete(id);
    },
    endAll() {
      for (const id of sessions.keys()) this.end(id);
    },
  };
}
