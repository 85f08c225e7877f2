// Writes messages to agents, and corrects those that none has collected yet. The server's page stays the truth:
// whatever changes a message reloads it.
(() => {
  const id = name => document.getElementById(name), knownErrors = {{ html protocol_errors }};
  const chosen = select => select.selectedOptions[0];
  const place = option => ({workspace: option.dataset.workspace, project: option.dataset.project});
  const isSame = (a, b) => a.dataset.workspace === b.dataset.workspace && a.dataset.project === b.dataset.project;
  const isChanged = () => document.dispatchEvent(new Event("inbox:changed"));
  const csrf = () => decodeURIComponent(document.cookie.split("; ").find(pair => pair.startsWith("orvane_csrf="))?.slice(12) ?? "");

  const post = async (path, body, texts, headers = {}) => {
    let answer, text;
    try {
      answer = await fetch(path, {
        method: "POST", credentials: "same-origin", body: JSON.stringify(body), signal: AbortSignal.timeout(15000),
        headers: {"Content-Type": "application/json", Accept: "application/json", "X-Orvane-UI": "1", "X-CSRF-Token": csrf(), ...headers},
      });
      text = await answer.text();
    } catch (error) { throw Error(error.name === "TimeoutError" ? texts.late : texts.lost); }
    if (answer.redirected) throw Error(texts.expired);
    let said;
    try { said = JSON.parse(text); } catch { said = {error: text.trim()}; }
    if (!answer.ok) throw Error(knownErrors[said.error] || said.error || texts.refused);
    return said;
  };

  // Choosing the mailbox and the state of its messages.
  id("mail-state").onchange = e => e.target.form.submit();
  id("mail-project").onchange = e => {
    const now = new URLSearchParams(location.search), query = new URLSearchParams(place(chosen(e.target)));
    for (const name of ["state", "box"]) if (now.has(name)) query.set(name, now.get(name));
    location.assign(new URL("inbox?" + query, document.baseURI));
  };

  // A new message.
  const form = id("message-composer"), from = id("message-from"), to = id("message-to-project"), agent = id("message-to");
  const send = form.querySelector(".send-button"), result = id("message-result"), body = id("message-body");
  let isSending = false;
  const check = () => { send.disabled = isSending || !agent.querySelector("[data-agent]"); };
  const count = () => { id("message-count").textContent = [...body.value].length + " / 8,000"; };
  const listAgents = () => {
    const known = [...id("message-agent-options").content.children].filter(option => isSame(option, chosen(to)));
    const none = new Option(known.length ? {{ script t web-inbox-select-agent }} : {{ script t web-inbox-no-agents }}, "");
    agent.replaceChildren(none, ...known.map(option => option.cloneNode(true)));
    agent.disabled = !known.length;
    id("message-agent-hint").textContent = known.length ? {{ script t web-inbox-agents-hint }} : {{ script t web-inbox-no-agents-hint }};
    check();
  };
  from.onchange = () => { to.selectedIndex = from.selectedIndex; listAgents(); };
  to.onchange = listAgents;
  body.oninput = count;
  form.onsubmit = async event => {
    event.preventDefault();
    const reader = chosen(agent), token = id("message-access-token");
    if (send.disabled || !reader?.dataset.agent || !isSame(reader, chosen(to))) return;
    isSending = true;
    check();
    result.className = "";
    result.textContent = {{ script t web-inbox-sending }};
    try {
      const sent = await post("messages", {
        from_workspace: chosen(from).dataset.workspace, from_project: chosen(from).dataset.project,
        to_workspace: reader.dataset.workspace, to_project: reader.dataset.project, to_agent: reader.dataset.agent,
        subject: id("message-subject").value, body: body.value,
      }, {
        late: {{ script t web-inbox-unconfirmed }}, lost: {{ script t web-inbox-unconfirmed }},
        expired: {{ script t web-inbox-expired }}, refused: {{ script t web-inbox-error-not-queued }},
      }, token ? {Authorization: "Bearer " + token.value.trim()} : {});
      isChanged();
      const link = document.createElement("a");
      link.href = "inbox?" + new URLSearchParams({...place(chosen(from)), box: "outbox"});
      link.textContent = {{ script t web-inbox-view-sent }};
      result.className = "send-success";
      result.replaceChildren(`${ {{ script t web-inbox-queued-for }} } ${reader.textContent}. `, link);
      result.dataset.messageId = sent.message_id;
      id("message-subject").value = body.value = "";
      count();
    } catch (error) {
      result.className = "send-error";
      result.textContent = error.message;
    }
    if (token) token.value = "";
    isSending = false;
    check();
    result.focus();
  };

  // Corrections. What is held stays so until somebody saves or discards.
  const act = (row, action, texts = {}) => {
    const failed = {{ script t web-inbox-no-answer }};
    return post(`messages/${encodeURIComponent(row.dataset.messageId)}/${action}`, {...place(chosen(id("mail-project"))), ...texts}, {
      late: failed, lost: failed, expired: {{ script t web-inbox-expired }}, refused: {{ script t web-inbox-refused }},
    }).then(answer => { isChanged(); return answer; });
  };
  const add = (parent, tag, values) => parent.appendChild(Object.assign(document.createElement(tag), values));
  const open = (row, subject, text) => {
    const detail = row.querySelector(".mail-detail"), pill = row.querySelector(".status-pill");
    for (const old of detail.querySelectorAll(".mail-actions, .message-body, .held-hint, .edit-error")) old.remove();
    row.dataset.state = "editing";
    pill.className = "status-pill message-editing";
    pill.textContent = {{ script t web-inbox-editing }};
    const editor = add(detail, "form", {className: "mail-editor"});
    add(editor, "p", {className: "section-note", textContent: {{ script t web-inbox-editor-note }}});
    const field = (name, label, tag, values) => {
      const box = add(editor, "div", {}), control = `edit-${name}-${row.dataset.messageId}`;
      add(box, "label", {className: "field-label", htmlFor: control, textContent: label});
      return add(box, tag, {id: control, className: "field-input", ...values});
    };
    const newSubject = field("subject", {{ script t web-inbox-subject }}, "input", {maxLength: 200, value: subject});
    const newText = field("body", {{ script t web-inbox-message }}, "textarea", {rows: 8, maxLength: 8000, required: true, value: text});
    const status = add(editor, "p", {role: "status", ariaLive: "polite"}), actions = add(editor, "div", {className: "mail-actions"});
    const save = add(actions, "button", {type: "submit", className: "primary-button", textContent: {{ script t web-inbox-save }}});
    const discard = add(actions, "button", {type: "button", className: "secondary-button", textContent: {{ script t web-inbox-discard }}});
    const finish = async (doing, action, texts) => {
      save.disabled = discard.disabled = true;
      status.className = "";
      status.textContent = doing;
      try {
        await act(row, action, texts);
        location.reload();
      } catch (error) {
        status.className = "send-error";
        status.textContent = error.message;
        save.disabled = discard.disabled = false;
      }
    };
    editor.onsubmit = event => { event.preventDefault(); finish({{ script t web-inbox-saving }}, "save", {subject: newSubject.value, body: newText.value}); };
    discard.onclick = () => finish({{ script t web-inbox-returning }}, "release");
    newText.focus();
  };
  document.querySelector(".mail-rows")?.addEventListener("click", async event => {
    const button = event.target.closest("[data-message-action]"), row = button?.closest(".mail-row");
    if (!button) return;
    if (button.dataset.messageAction === "resume") return open(row, row.dataset.subject, row.querySelector(".message-body").textContent);
    button.disabled = true;
    try {
      if (button.dataset.messageAction === "release") {
        await act(row, "release");
        return location.reload();
      }
      const held = await act(row, "edit");
      open(row, held.subject, held.body);
    } catch (error) {
      const detail = row.querySelector(".mail-detail");
      const said = detail.querySelector(".edit-error") || add(detail, "p", {className: "send-error edit-error", role: "alert"});
      said.textContent = error.message;
      button.disabled = false;
    }
  });
})();
