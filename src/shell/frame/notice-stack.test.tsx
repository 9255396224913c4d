import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { addNotice } from "../../application/state/state-changes";
import { renderSignedIn } from "../../testing/signed-in";
import { NoticeStack } from "./notice-stack";

test("news leaves at its own time, also while more comes", async () => {
  const { state } = await renderSignedIn(<NoticeStack />);
  vi.useFakeTimers();
  const tell = (id: number, text: string) =>
    act(() => state.update((current) => addNotice(current, { id, kind: "info", text })));
  tell(1, "First");
  act(() => vi.advanceTimersByTime(3000));
  tell(2, "Second");
  act(() => vi.advanceTimersByTime(2000));
  expect(screen.getAllByRole("status").map(({ textContent }) => textContent)).toEqual(["Second"]);
  vi.useRealTimers();
});
