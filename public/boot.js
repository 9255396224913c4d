// Runs before the first paint, so that a reload looks like the app coming back: the look that this profile showed
// last, and the mark of a returning user. Written by hand and served as it stands.
(() => {
  try {
    const root = document.documentElement;
    const look = JSON.parse(localStorage.getItem("vantro.look") || "null");
    if (look && typeof look === "object") {
      if (look.theme === "light" || look.theme === "dark") root.dataset.theme = look.theme;
      if (typeof look.palette === "string" && /^[a-z0-9-]{1,32}$/.test(look.palette))
        root.dataset.palette = look.palette;
    }
    if (localStorage.getItem("vantro.returning") === "1") root.dataset.boot = "app";
  } catch {
    // Without storage, or with damaged values, the page starts in its usual look.
  }
})();
