import { render } from "@testing-library/react";
import { expect, onTestFinished, test } from "vitest";
import { Facts } from "./facts";

test.each(["ltr", "rtl"])(
  "facts follow each other as the page runs, %s, and each keeps its own direction",
  (dir) => {
    document.documentElement.dir = dir;
    onTestFinished(() => document.documentElement.removeAttribute("dir"));
    const { container } = render(<Facts of={["ليلى", null, false, "3 members"]} />);
    expect(container.innerHTML).toBe(`<bdi dir="${dir}"><bdi>ليلى</bdi> · <bdi>3 members</bdi></bdi>`);
  },
);
