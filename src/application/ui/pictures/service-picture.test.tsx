/*
 * Checks that a picture stays hidden until it has loaded and been measured, and that one too large
 * stays hidden afterwards and is reported once.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { ServicePicture } from "./service-picture";

test.each([
  [64, "", 0],
  [20_000, "hidden", 1],
])("a picture of %i pixels is drawn only when it leaves room for others", (side, visibility, refusals) => {
  const refuse = vi.fn();
  render(<ServicePicture src="/v2/pins/p1/image" alt={`Pin ${side}`} onUnshown={refuse} />);
  const picture = screen.getByAltText<HTMLImageElement>(`Pin ${side}`);
  expect(picture.style.visibility).toBe("hidden");
  // These must be set before the load event: without complete and a width, the component returns
  // early and reports nothing.
  Object.defineProperties(picture, {
    complete: { value: true },
    naturalWidth: { value: side },
    naturalHeight: { value: side },
  });
  fireEvent.load(picture);
  expect(picture.style.visibility).toBe(visibility);
  expect(refuse).toHaveBeenCalledTimes(refusals);
});
