// What every page does: it knows where it is, opens and closes its navigation on small screens, and changes
// language and person.
(() => {
  const id = name => document.getElementById(name), meta = name => document.querySelector(`meta[name="${name}"]`)?.content ?? "";
  const cookie = name => document.cookie.split("; ").find(pair => pair.startsWith(name + "="))?.slice(name.length + 1);
  const here = location.href.split("#")[0];
  for (const link of document.querySelectorAll('a[href^="#"]')) link.href = here + link.getAttribute("href");

  const toggle = id("nav-toggle"), backdrop = id("nav-backdrop"), nav = id("app-navigation");
  const isOpen = () => document.body.classList.contains("nav-open");
  const set = open => {
    document.body.classList.toggle("nav-open", open);
    toggle.setAttribute("aria-expanded", open);
    backdrop.hidden = !open;
  };
  toggle.onclick = () => { set(!isOpen()); if (isOpen()) nav.querySelector("a").focus(); };
  backdrop.onclick = () => set(false);
  nav.addEventListener("click", e => { if (e.target.closest("a")) set(false); });
  addEventListener("keydown", e => { if (e.key === "Escape" && isOpen()) { set(false); toggle.focus(); } });

  const path = url => url.pathname.replace(/\/$/, "");
  for (const link of nav.querySelectorAll("a[data-nav]"))
    if (path(link) === path(location) || (link.dataset.nav === "projects" && path(location).startsWith(path(link) + "/w/"))) link.setAttribute("aria-current", "page");

  id("interface-language").onchange = e => {
    document.cookie = `orvane_language=${encodeURIComponent(e.target.value)}; Path=${meta("orvane-base-path")}/; Max-Age=31536000; SameSite=Lax${location.protocol === "https:" ? "; Secure" : ""}`;
    location.reload();
  };

  const leave = id("orvane-logout"), token = cookie("orvane_csrf");
  if (leave && !token) leave.remove();  // no session in this browser that could end
  else if (leave) leave.onclick = async () => {
    id("orvane-logout-error")?.remove();
    leave.disabled = true;
    const answer = await fetch(meta("orvane-base-path") + "/auth/logout", {
      method: "POST", credentials: "same-origin", headers: {Accept: "application/json", "X-CSRF-Token": decodeURIComponent(token)},
    }).catch(() => null);
    if (answer?.ok || answer?.status === 401) return location.assign(meta("orvane-login-path"));
    leave.disabled = false;
    leave.insertAdjacentHTML("afterend", '<span id="orvane-logout-error" role="alert"></span>');
    id("orvane-logout-error").textContent = leave.dataset.error;
  };
})();
