// Sends a form's fields as JSON, and goes where `follow` says or shows what was wrong. What was typed stays.
const authForm = (form, path, failed, follow) => {
  const errors = {{ html protocol_errors }}, offline = {{ script t web-sign-in-offline }};
  const callout = document.getElementById("auth-error"), base = document.querySelector('meta[name="orvane-base-path"]')?.content ?? "";
  const token = () => document.cookie.split("; ").find(pair => pair.startsWith("orvane_csrf="))?.slice(12) ?? "";
  const say = text => { callout.textContent = text; callout.classList.remove("hidden"); };
  form.onsubmit = async event => {
    event.preventDefault();
    callout.classList.add("hidden");
    try {
      const response = await fetch(base + path, {
        method: "POST", credentials: "include", body: JSON.stringify(Object.fromEntries(new FormData(form))),
        headers: {"Content-Type": "application/json", Accept: "application/json", "X-CSRF-Token": decodeURIComponent(token())},
      });
      const answer = await response.json().catch(() => ({}));
      if (!response.ok) return say(errors[answer.error] || (typeof answer.error === "string" ? answer.error : `${failed} (${response.status})`));
      location.assign(follow(answer) === "change" ? form.dataset.changePassword || "change-password" : form.dataset.next || "/");
    } catch { say(offline); }
  };
};
