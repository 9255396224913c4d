import { act, cleanup, renderHook, waitFor } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { ApiError } from "../../api/api";
import { useDraft } from "./use-draft";

afterEach(cleanup);

interface Rules {
  rev: number;
  text: string;
  channel: string;
}

const STALE = new ApiError(409, "stale_rules", "The rules have changed meanwhile.");
const LOST = new ApiError(0, "network", "Can't reach the server. Check your connection.");

/** A service that keeps one record and refuses changes to an old revision of it. */
function openRules(looksFirst = false) {
  let stored: Rules = { rev: 1, text: "Be kind", channel: "rules" };
  const store = (changes: Partial<Rules>) => {
    stored = { ...stored, ...changes, rev: stored.rev + 1 };
    return stored;
  };
  const send = vi.fn(async (value: object, base: Rules) => {
    if (base.rev !== stored.rev) throw STALE;
    return store(value);
  });
  const source = {
    read: ({ text, channel }: Rules) => ({ text, channel }),
    load: async () => stored,
    save: send,
    looksFirst,
  };
  const { result, rerender } = renderHook((page: Rules) => useDraft({ ...source, stored: page }), {
    initialProps: stored,
  });
  return {
    draft: () => result.current,
    type: (text: string) => act(() => result.current.change({ text })),
    save: async () => {
      act(() => result.current.save());
      await waitFor(() => expect(result.current.busy).toBe(false));
    },
    stored: () => stored,
    /** Somebody else saves. */
    store,
    /** The page hears of it. */
    refresh: () => rerender(stored),
    send,
  };
}

it("follows what is saved elsewhere wherever the user has changed nothing", async () => {
  const { draft, type, save, store, refresh, stored } = openRules();
  type("Be brief");
  store({ channel: "welcome" });
  refresh();
  expect(draft()).toMatchObject({
    value: { text: "Be brief", channel: "welcome" },
    theirs: {},
    isDirty: true,
  });
  await save();
  expect(stored()).toEqual({ rev: 3, text: "Be brief", channel: "welcome" });
  expect(draft()).toMatchObject({ isDirty: false, isSaved: true, error: null });
});

it("keeps the draft when somebody else was faster, tells what is saved now, and saves over it when told to", async () => {
  const { draft, type, save, store, stored } = openRules();
  type("Be brief");
  store({ text: "Be patient" });
  await save();
  expect(draft()).toMatchObject({ value: { text: "Be brief" }, theirs: { text: "Be patient" }, error: null });
  expect(stored().text).toBe("Be patient");
  act(() => draft().keepMine());
  expect(draft().theirs).toEqual({});
  await save();
  expect([stored().text, draft().isDirty]).toEqual(["Be brief", false]);
});

it("looks first where the service would take whatever comes last", async () => {
  const { draft, type, save, store, stored, send } = openRules(true);
  type("Be brief");
  store({ text: "Be patient" });
  await save();
  expect(send).not.toHaveBeenCalled();
  expect(draft().theirs).toEqual({ text: "Be patient" });
  act(() => draft().keepMine());
  await save();
  expect(stored().text).toBe("Be brief");
});

it("takes the other's version when told to", async () => {
  const { draft, type, save, store } = openRules();
  type("Be brief");
  store({ text: "Be patient" });
  await save();
  act(() => draft().takeTheirs());
  expect(draft()).toMatchObject({ value: { text: "Be patient" }, theirs: {}, isDirty: false });
});

it("saves by itself once more when nothing that the user changed was in the way", async () => {
  const { type, save, store, stored, send } = openRules();
  type("Be brief");
  store({ channel: "welcome" });
  await save();
  expect(stored()).toEqual({ rev: 3, text: "Be brief", channel: "welcome" });
  expect(send).toHaveBeenCalledTimes(2);
});

it("can save again after a lost answer, also with more typed since", async () => {
  const { draft, type, save, store, stored, send } = openRules();
  type("Be brief");
  const arriveUnheard = async () => {
    store({ text: "Be brief" });
    throw LOST;
  };
  send.mockImplementationOnce(arriveUnheard);
  await save();
  expect(draft()).toMatchObject({ error: LOST.message, isDirty: true });
  await save();
  expect([stored().rev, draft().isDirty, draft().error]).toEqual([2, false, null]);

  type("Be quick");
  send.mockImplementationOnce(async () => {
    store({ text: "Be quick" });
    throw LOST;
  });
  await save();
  type("Be quick about it");
  await save();
  expect([stored().text, draft().theirs]).toEqual(["Be quick about it", {}]);
});

it("tells why a save was refused, and keeps what was typed", async () => {
  const { draft, type, save, send } = openRules();
  type("Be rude");
  send.mockRejectedValueOnce(new ApiError(400, "bad_rules", "No."));
  await save();
  expect(draft()).toMatchObject({ error: "No.", value: { text: "Be rude" }, isDirty: true });
  type("Be less rude");
  expect(draft().error).toBeNull();
  await act(async () => draft().discard());
  expect(draft()).toMatchObject({ error: null, value: { text: "Be kind" }, isDirty: false });
});

it("keeps what is typed while a button beside it saves something else", async () => {
  const { draft, type, store } = openRules();
  type("Be brief");
  store({ text: "", channel: "welcome" });
  await act(async () => draft().follow());
  const value = { text: "Be brief", channel: "welcome" };
  expect(draft()).toMatchObject({ value, theirs: {}, isDirty: true });
});

it("runs one save at a time, and keeps what is typed meanwhile", async () => {
  const { draft, type, stored, send } = openRules();
  let answer: (rules: Rules) => void = () => {};
  send.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  type("Be brief");
  act(() => draft().save());
  type("Be brief and kind");
  act(() => draft().save());
  expect(send).toHaveBeenCalledTimes(1);
  await act(async () => answer({ ...stored(), rev: 2, text: "Be brief" }));
  expect(draft()).toMatchObject({ value: { text: "Be brief and kind" }, isDirty: true, theirs: {} });
});

it("knows what it saves, also when the page hears of it before the answer", async () => {
  const { draft, type, save, store, refresh, send } = openRules();
  const seen: object[] = [];
  send.mockImplementationOnce(async () => {
    // The service has its own way of writing it.
    const saved = store({ text: "Be brief." });
    await Promise.resolve();
    act(refresh);
    seen.push(draft().theirs);
    return saved;
  });
  type("be brief");
  await save();
  expect([...seen, draft().theirs]).toEqual([{}, {}]);
  expect(draft().value.text).toBe("Be brief.");
});
