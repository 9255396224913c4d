import { render } from "@testing-library/react";
import { expect, test } from "vitest";
import { Facts } from "./facts";

test("each fact keeps to itself, and one that is missing leaves no dot", () => {
  const { container } = render(<Facts of={["ليلى", null, false, "3 members"]} />);
  expect(container.innerHTML).toBe("<bdi>ليلى</bdi> · <bdi>3 members</bdi>");
});
