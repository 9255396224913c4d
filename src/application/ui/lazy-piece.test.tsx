import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { lazyPiece } from "./lazy-piece";

beforeEach(() => {
  // React reports every caught failure there.
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const again = () => screen.findByRole("button", { name: "Try again" });

function Greeting({ name }: { name: string }) {
  if (name === "nobody") throw new Error("there is nobody to greet");
  return <p>Hello {name}</p>;
}

test("a piece that can't be loaded says so in its own place, and loads when tried again or opened anew", async () => {
  const load = vi.fn(async () => ({ default: Greeting }));
  load.mockRejectedValueOnce(new TypeError("Failed to fetch")).mockRejectedValueOnce(new TypeError("again"));
  const Piece = lazyPiece(load, { loading: <p>Soon</p> });
  const page = (
    <>
      <p>The rest</p>
      <Piece name="Ada" />
    </>
  );
  const { unmount } = render(page);
  screen.getByText("Soon");
  await userEvent.click(await again());
  await again();
  screen.getByText("The rest");
  unmount();

  render(page);
  await screen.findByText("Hello Ada");
  expect(load).toHaveBeenCalledTimes(3);
});

test("a piece that can't be drawn is drawn anew, with what it is given by then", async () => {
  const load = vi.fn(async () => ({ default: Greeting }));
  const Piece = lazyPiece(load, {
    failed: (retry, { name }) => (
      <button type="button" onClick={retry}>
        Greet {name}
      </button>
    ),
  });
  const { rerender } = render(<Piece name="nobody" />);
  await screen.findByRole("button", { name: "Greet nobody" });
  rerender(<Piece name="Ada" />);
  await userEvent.click(screen.getByRole("button", { name: "Greet Ada" }));
  await screen.findByText("Hello Ada");
  expect(load).toHaveBeenCalledOnce();
});
