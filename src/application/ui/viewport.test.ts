import { expect, test } from "vitest";
import { trackVisualViewport } from "./viewport";

test("the page follows the visible part of the window, once a frame, until somebody zooms in", () => {
  const viewport = Object.assign(new EventTarget(), { scale: 1, height: 600.4, offsetTop: 0 });
  const frames: (() => void)[] = [];
  const target = Object.assign(new EventTarget(), {
    document,
    visualViewport: viewport,
    requestAnimationFrame: (frame: () => void) => frames.push(frame),
    cancelAnimationFrame: (frame: number) => frames.splice(frame - 1, 1),
  }) as unknown as Window;
  const { style } = document.documentElement;
  const shown = () => [style.getPropertyValue("--app-height"), style.getPropertyValue("--app-top")];

  const stop = trackVisualViewport(target);
  expect(shown()).toEqual(["600px", "0px"]);
  Object.assign(viewport, { height: 300, offsetTop: 20.6 });
  viewport.dispatchEvent(new Event("resize"));
  viewport.dispatchEvent(new Event("scroll"));
  target.dispatchEvent(new Event("resize"));
  expect(frames).toHaveLength(1);
  frames.pop()?.();
  expect(shown()).toEqual(["300px", "21px"]);

  Object.assign(viewport, { height: 150, scale: 2 });
  target.dispatchEvent(new Event("pageshow"));
  frames.pop()?.();
  expect(shown()).toEqual(["300px", "21px"]);

  viewport.dispatchEvent(new Event("resize"));
  stop();
  viewport.dispatchEvent(new Event("resize"));
  expect(frames).toEqual([]);
  expect(shown()).toEqual(["", ""]);
});
