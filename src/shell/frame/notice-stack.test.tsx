import { act, fireEvent, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { HOUR_MS } from "../../../contract/time/durations";
import { navigatePath } from "../../application/navigation/routes";
import type { AppState } from "../../application/state/app-state";
import { addNotice } from "../../application/state/state-changes";
import { IDLE_CALL_STATE } from "../../calls/call-state";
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

test("why there was no call stands there until it is closed", async () => {
  const failure = { title: "#Lounge", voiceRoom: true, text: "No microphone was found." };
  const { state } = await renderSignedIn(<NoticeStack />, {
    state: { call: { ...IDLE_CALL_STATE, failure } },
  });
  vi.useFakeTimers();
  act(() => vi.advanceTimersByTime(HOUR_MS));
  vi.useRealTimers();
  expect(screen.getByRole("alert").textContent).toBe("No call with Lounge. No microphone was found.");
  fireEvent.click(screen.getByRole("button", { name: "Dismiss" }));
  expect([screen.queryByRole("alert"), state.get().call.failure]).toEqual([null, null]);
});

test("who may replace this computer's keys stands there, with the way to a new password", async () => {
  const { state } = await renderSignedIn(<NoticeStack />);
  const warn = (me: AppState["me"]) => me && { ...me, freshStartFrom: Date.now() + HOUR_MS };
  act(() => state.update((current) => ({ ...current, me: warn(current.me) })));
  expect(screen.getByRole("alert").textContent).toMatch(/can begin afresh/);
  fireEvent.click(screen.getByRole("button", { name: "New password" }));
  expect(window.location.pathname).toBe("/settings/account");
  fireEvent.click(screen.getByRole("button", { name: "Dismiss" }));
  expect(screen.queryByRole("alert")).toBeNull();
});

test("news of an unsent message stays until its person has come there", async () => {
  const { state } = await renderSignedIn(<NoticeStack />);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const unsent = { conversationId: "c1", threadRootId: null, messageId: "m" };
  const notice = { id: 1, kind: "error", text: "It wasn't sent.", unsent } as const;
  act(() => state.update((current) => addNotice(current, notice)));
  act(() => vi.advanceTimersByTime(HOUR_MS));
  screen.getByRole("button", { name: "Show" });
  act(() => navigatePath("/home/c/c1"));
  act(() => vi.advanceTimersByTime(0));
  expect(state.get().notices).toEqual([]);
});
