// Searches the calls while one types, and every ten seconds shows what has changed on the page. What holds the
// focus stays as it is, and so does everything when the server does not answer.
(() => {
  const form = document.getElementById("call-query"), status = () => document.getElementById("token-refresh-status");
  const parts = ["#token-usage .usage-metrics", "#token-usage .usage-results", "#agents .agent-grid", "#project-capture-summary", "#session-token-table"];
  let request = null, timer = 0;
  const fetched = async url => {
    request?.abort();
    const own = request = new AbortController(), late = setTimeout(() => own.abort(), 5000);
    try {
      const answer = await fetch(url, {credentials: "same-origin", cache: "no-store", headers: {Accept: "text/html", "X-Orvane-UI": "refresh"}, signal: own.signal});
      const page = new DOMParser().parseFromString(await answer.text(), "text/html");
      if (!answer.ok || answer.redirected || !page.getElementById("token-usage")) throw new Error(answer.status);
      return page;
    } finally {
      clearTimeout(late);
      if (request === own) request = null;
    }
  };
  const show = (page, all) => {
    for (const part of parts) {
      const old = document.querySelector(part), fresh = page.querySelector(part);
      if (old && fresh && (all || !old.contains(document.activeElement)) && old.outerHTML !== fresh.outerHTML) old.replaceWith(fresh);
    }
    status().textContent = "";
  };
  const search = async url => {
    const inResults = document.querySelector(".usage-results").contains(document.activeElement);
    history.replaceState(null, "", url);
    form.setAttribute("aria-busy", "true");
    try {
      show(await fetched(url), true);
      if (inResults) document.querySelector(".usage-scroll")?.focus({preventScroll: true});
    } catch (error) {
      if (location.href === String(url) && !request) status().textContent = {{ script t web-usage-search-failed }};
    }
    if (!request) form.removeAttribute("aria-busy");
  };
  const searchForm = () => {
    clearTimeout(timer);
    const url = new URL(location.href);
    for (const [name, value] of new FormData(form)) value ? url.searchParams.set(name, value) : url.searchParams.delete(name);
    url.searchParams.delete("calls_offset");
    url.hash = "";
    search(url);
  };
  form.addEventListener("submit", e => { e.preventDefault(); searchForm(); });
  form.addEventListener("input", () => { clearTimeout(timer); timer = setTimeout(searchForm, 300); });
  document.getElementById("token-usage").addEventListener("click", e => {
    const link = e.target.closest("a[data-call-page]");
    if (!link || e.button || e.ctrlKey || e.metaKey || e.shiftKey || e.altKey) return;
    e.preventDefault();
    search(new URL(link.href));
  });
  setInterval(async () => {
    if (document.hidden || request) return;
    const here = location.href;
    try {
      const page = await fetched(here);
      if (location.href === here) show(page, false);
    } catch (error) {
      if (location.href === here && !request) status().textContent = {{ script t web-usage-refresh-failed }};
    }
  }, 10000);
})();
