import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { useAsyncData } from "./async-data";
import { Loaded } from "./loaded";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function Roles({ load }: { load: () => Promise<string[]> }) {
  const roles = useAsyncData(load, [load]);
  return (
    <>
      <button type="button" onClick={roles.reload}>
        Refresh
      </button>
      <Loaded from={roles}>{(names) => <p>{names.join(", ")}</p>}</Loaded>
    </>
  );
}

test("shows the shape, then the failure, then the content, which a later failure doesn't take away", async () => {
  const load = vi.fn<() => Promise<string[]>>().mockRejectedValue(new TypeError());
  render(<Roles load={load} />);
  screen.getByRole("status", { name: "Loading…" });
  await screen.findByText("Couldn't load this. Try again.");
  load.mockResolvedValueOnce(["Gardener", "Guest"]);
  await userEvent.click(screen.getByRole("button", { name: "Try again" }));
  await screen.findByText("Gardener, Guest");
  await userEvent.click(screen.getByRole("button", { name: "Refresh" }));
  expect(load).toHaveBeenCalledTimes(3);
  screen.getByText("Gardener, Guest");
});

test("without a network it says so, and loads by itself when the network is back", async () => {
  const connection = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  const load = vi.fn<() => Promise<string[]>>().mockRejectedValueOnce(new TypeError());
  render(<Roles load={load.mockResolvedValue(["Gardener"])} />);
  await screen.findByText("You're offline");
  connection.mockReturnValue(true);
  act(() => void window.dispatchEvent(new Event("online")));
  await screen.findByText("Gardener");
});
