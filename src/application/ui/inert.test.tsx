import { render } from "@testing-library/react";
import { expect, test } from "vitest";
import { useInert } from "./inert";

function Cover() {
  useInert("main", true);
  return null;
}

test.each([
  ["the upper one", [true, false]],
  ["the lower one", [false, true]],
])("what two things cover stays out of reach when %s goes first", (_, [isLowerLeft, isUpperLeft]) => {
  const page = (lower = false, upper = false) => (
    <>
      <main />
      {lower && <Cover key="lower" />}
      {upper && <Cover key="upper" />}
    </>
  );
  const { container, rerender } = render(page(true));
  const main = container.querySelector("main");
  rerender(page(true, true));
  rerender(page(isLowerLeft, isUpperLeft));
  expect(main?.inert).toBe(true);
  rerender(page());
  expect(main?.inert).toBe(false);
});
