// Runs before the first paint: the page never flashes up in the other theme.
(function applyThemeBeforePaint() {
  let theme = 'dark';
  try {
    if (localStorage.getItem('morvelo_theme') === 'light') theme = 'light';
  } catch {}
  document.documentElement.classList.toggle('dark', theme === 'dark');
  document.documentElement.style.colorScheme = theme;
})();
