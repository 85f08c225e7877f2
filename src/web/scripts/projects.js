// Filters the projects while one types.
(() => {
  const text = document.getElementById("project-filter"), state = document.getElementById("project-state");
  const cards = [...document.querySelectorAll("article[data-project-search]")], count = document.getElementById("project-result-count");
  const filter = () => {
    const term = text.value.trim().toLocaleLowerCase();
    let shown = 0;
    for (const card of cards) {
      const d = card.dataset;
      const fits = d.projectSearch.toLocaleLowerCase().includes(term) && (state.value === "all" || +d[state.value] > 0);
      card.hidden = !fits;
      shown += fits;
    }
    document.getElementById("project-filter-empty").hidden = shown > 0;
    count.textContent = term || state.value !== "all" ? {{ script t web-home-shown }}.replace("{shown}", shown).replace("{total}", cards.length) : "";
  };
  text.oninput = state.onchange = filter;
  filter();
})();
