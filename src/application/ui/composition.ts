/**
 * While a word is put together from several keys, they belong to that: Enter takes a word over, and Escape gives it up. Here,
 * before everybody else, is where such a key ends. The field still gets it.
 */
window.addEventListener("keydown", (event) => event.isComposing && event.stopImmediatePropagation(), {
  capture: true,
});
