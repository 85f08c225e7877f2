// Sends each decision to the server, and says beside the button what came of it. What is decided stays where it is: else the
// next proposal would slide under the pointer, and the second click of two would decide about that one.
(() => {
  const id = name => document.getElementById(name), base = document.querySelector("meta[name=orvane-base-path]").content;
  const cookie = name => document.cookie.split("; ").find(c => c.startsWith(name + "="))?.slice(name.length + 1) ?? "";
  for (const choice of id("pending-filter").querySelectorAll("select")) choice.onchange = () => choice.form.submit();
  const say = (item, ok, text) => {
    const status = item.querySelector("[role=status]");
    status.textContent = text;
    status.dataset.hue = ok ? "green" : "rose";
    status.classList.remove("hidden");
  };
  const decide = async (item, action) => {
    const buttons = item.querySelectorAll("button"), {id: proposal, workspace, project, path} = item.dataset;
    for (const button of buttons) button.disabled = true;
    const reason = item.querySelector("[name=reason]").value.trim();
    let answer, said = {};
    try {
      answer = await fetch(`${base}/admin/pending-writes/${encodeURIComponent(proposal)}/${action}?${new URLSearchParams({workspace, project})}`, {
        method: "POST", credentials: "same-origin",
        headers: {"Content-Type": "application/json", Accept: "application/json", "X-CSRF-Token": decodeURIComponent(cookie("orvane_csrf"))},
        body: JSON.stringify(action === "reject" && reason ? {reason} : {}),
      });
      const text = await answer.text();
      try { said = JSON.parse(text); } catch { said = {error: text.trim()}; }
    } catch {
      said = {error: {{ script t web-pending-no-answer }}};
    }
    const is_late = said.code === "decided-already", is_stale = said.status === "conflict";
    if (answer?.ok || is_late || is_stale) {
      item.classList.remove("pending-item");
      id("pending-count").textContent = document.querySelectorAll(".pending-item").length;
    } else {
      for (const button of buttons) button.disabled = false;
    }
    if (is_stale) return say(item, false, {{ script t web-pending-conflict }});
    if (answer?.ok) return say(item, true, `${action === "approve" ? {{ script t web-pending-approved }} : {{ script t web-pending-rejected }}} ${path}.`);
    if (is_late) return say(item, false, {{ script t web-pending-decided-already }});
    if (answer?.status === 401) return say(item, false, {{ script t web-pending-signed-out }});
    say(item, false, said.error || `${ {{ script t web-pending-failed }} } (${answer?.status})`);
  };
  for (const item of document.querySelectorAll(".pending-item"))
    for (const button of item.querySelectorAll("button[data-action]")) button.onclick = () => decide(item, button.dataset.action);
})();
