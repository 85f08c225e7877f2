// How many messages wait for agents, asked every ten seconds while somebody looks.
(() => {
  const texts = {
    signIn: {{ script t web-frame-sign-in-for-messages }},
    unavailable: {{ script t web-frame-messages-unavailable }},
    none: {{ script t web-frame-no-messages }},
    one: {{ script t web-frame-one-message }},
    many: {{ script t web-frame-messages }},
    all: {{ script t web-frame-view-all }},
  };
  const id = name => document.getElementById("inbox-" + name);
  const say = text => { const status = id("notification-status"); if (status.textContent !== text) status.textContent = text; };
  let timer, running, stopped = false, shown;

  const link = (text, query) => {
    const item = document.createElement("li"), a = item.appendChild(document.createElement("a"));
    a.href = "inbox" + (query ? "?" + new URLSearchParams(query) : "");
    a.textContent = text;
    return item;
  };
  const show = answer => {
    const summary = answer.pending === 1 ? texts.one : `${answer.pending} ${texts.many}`;
    id("pending-count").textContent = answer.pending;
    id("pending-count").hidden = id("notifications").hidden = !answer.pending;
    id("notification-summary").textContent = summary;
    id("notification-projects").replaceChildren(
      ...answer.projects.map(p => link(`${p.workspace} / ${p.project} · ${p.pending}`, {workspace: p.workspace, project: p.project, state: "pending"})),
      ...(answer.project_count > answer.projects.length ? [link(`${texts.all} (${answer.project_count})`)] : []));
    return answer.pending ? summary : texts.none;
  };
  const refresh = async () => {
    clearTimeout(timer);
    if (stopped || running) return;
    if (!document.hidden) try {
      running = new AbortController();
      const patience = setTimeout(() => running.abort(), 5000);
      const answer = await fetch("inbox/notifications", {credentials: "same-origin", cache: "no-store", headers: {Accept: "application/json"}, signal: running.signal}).finally(() => clearTimeout(patience));
      if (answer.redirected || answer.status === 401 || answer.status === 403) {
        id("pending-count").hidden = id("notifications").hidden = true;
        shown = undefined;
        say(texts.signIn);
      } else if (!answer.ok) throw answer.status;
      else {
        const text = await answer.text();
        if (text !== shown) say(show(JSON.parse(text)));
        shown = text;
      }
    } catch { if (!stopped) say(texts.unavailable); }
    running = undefined;
    if (!stopped) timer = setTimeout(refresh, 10000);
  };
  document.addEventListener("visibilitychange", () => { if (!document.hidden) refresh(); });
  document.addEventListener("inbox:changed", refresh);
  addEventListener("pagehide", () => { stopped = true; clearTimeout(timer); running?.abort(); });
  addEventListener("pageshow", e => { if (e.persisted) { stopped = false; refresh(); } });
  refresh();
})();
