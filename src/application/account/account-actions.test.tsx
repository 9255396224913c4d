/*
 * Renders the account controls of the signed-in app with a small engine around a real local store
 * and a real service, and plays through the ways of leaving an account. The tests press the
 * panel's buttons, answer the dialogs and then look at two signs: whether the engine was stopped
 * and whether onSignedOut was called. Much of what they check is the wording, since the dialog
 * must say what would be lost before anything is. Local storage starts empty for each test, so
 * saved accounts and waiting messages have to be put there first.
 */
import { act, cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ServerInfo } from "../../../contract/server-info";
import { newPerson } from "../../../service/testing/people";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation } from "../../testing/records";
import { ApiClient } from "../api/api";
import type { ClientEngine } from "../engine/client-engine";
import { noteUnsent } from "../engine/messages/keep-waiting";
import type { OutboxRecord } from "../engine/messages/outbox-record";
import { askBeforeLeaving } from "../navigation/leaving";
import { holdPage } from "../navigation/page-hold";
import { type AppState, INITIAL_APP_STATE, type OwnRecord } from "../state/app-state";
import { AppStateStore } from "../state/app-state-store";
import { EngineProvider } from "../state/engine-context";
import { addSavedAccount } from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import { AccountActionsProvider, useAccountActions } from "./account-actions";
import { UnsentMessagesError } from "./errors";
import { servePage } from "./testing/served-page";

const page = servePage();
/**
 * Shared by all tests of the file, so its calls are cleared before each one; otherwise the checks
 * that it was not called would see earlier sign-outs.
 */
const onSignedOut = vi.fn(async () => {});

/**
 * Reaches the account actions as the app's own controls would. The output element has the role
 * "status", by which the tests read the list of saved names.
 */
function UserPanel() {
  const { accounts, open, add } = useAccountActions();
  return (
    <>
      <output>{accounts.map(({ displayName }) => displayName).join()}</output>
      <button type="button" onClick={() => open("logout")}>
        Leave
      </button>
      <button type="button" onClick={() => open("switch")}>
        Switch
      </button>
      <button type="button" onClick={add}>
        Add
      </button>
    </>
  );
}

/** The signed-in app of a new person, as far as its account controls go. */
async function showApp(name: string) {
  const { token, ...device } = await newPerson(page.service, name);
  const me = { username: device.username, displayName: name, avatarColor: 3 } as OwnRecord;
  // Holds just the parts of an engine that these tests need, which is why it is cast below.
  // handOver succeeds unless a test makes it fail, and stop is a mock so that leaving can be
  // noticed.
  const engine = {
    api: new ApiClient("", { token: () => token, reauthenticate: async () => false }),
    device,
    store: await LocalStore.open(name),
    session: { forget: async () => {} },
    snapshots: { flush: async () => {} },
    state: new AppStateStore({ ...INITIAL_APP_STATE, me }),
    handOver: vi.fn(async () => {}),
    setSigningOut: vi.fn(),
    notice: vi.fn(),
    stop: vi.fn(),
  };
  render(
    <EngineProvider engine={engine as unknown as ClientEngine}>
      <AccountActionsProvider onSignedOut={onSignedOut}>
        <UserPanel />
      </AccountActionsProvider>
    </EngineProvider>,
  );
  return engine;
}

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

beforeEach(() => {
  // A new database factory for each test keeps the accounts, messages and outbox of one from
  // turning up in the next.
  vi.stubGlobal("indexedDB", new IDBFactory());
  vi.clearAllMocks();
});
afterEach(cleanup);

test("a sign-out that the service couldn't confirm can be insisted on", async () => {
  const { device, stop } = await showApp("Uma");
  const refusal = { status: 503, code: "busy", message: "Come back later." };
  // Only requests for this device's own path are refused, so the rest of the service goes on
  // answering.
  page.service.trouble({ kind: "refuse", path: `/v1/devices/${device.deviceId}`, ...refusal, times: 3 });
  await press("Leave");
  await press("Log out");
  expect((await screen.findByRole("alert")).textContent).toBe(
    "Come back later. The server couldn't confirm removal. Try again later, or sign out anyway and remove this computer from Devices elsewhere.",
  );
  // A failed sign-out must change nothing: the engine still runs and nobody has been told of a
  // sign-out.
  expect([stop.mock.calls.length, onSignedOut.mock.calls.length]).toEqual([0, 0]);

  // Asked anew, it starts with the careful way again.
  await press("Stay signed in");
  await press("Leave");
  await press("Log out");
  await screen.findByRole("alert");
  // The focus rests on the harmless choice, so pressing Enter after the failure doesn't throw
  // anything away.
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Stay signed in" }));
  expect(onSignedOut).not.toHaveBeenCalled();
  await press("Sign out anyway");
  await waitFor(() => expect(onSignedOut).toHaveBeenCalledOnce());
  expect(stop).toHaveBeenCalledOnce();
});

test("whoever logs out is told when signing in won't be enough to come back", async () => {
  const { state } = await showApp("Theo");
  // The service offers key backups but this account has none, and only then does the dialog name
  // what else is needed to come back.
  act(() =>
    state.update((now) => ({ ...now, server: { features: ["key-backup"] } as unknown as ServerInfo })),
  );
  await press("Leave");
  await screen.findByText(/when you sign in again\. This account has no key backup, so you'll also need /);
});

test("whoever logs out while messages wait is told that they would be lost", async () => {
  const engine = await showApp("Yan");
  engine.handOver.mockRejectedValue(new UnsentMessagesError());
  // An outgoing message without a service time is one that hasn't arrived yet. It is both stored
  // and noted as unsent before the dialog opens, which then counts it.
  const waiting = makeMessage("m", 1, { outgoing: true, serverTs: null, status: "SENDING" });
  await engine.store.putMessage(waiting);
  noteUnsent(engine as unknown as ClientEngine, waiting.id);
  await press("Leave");
  await screen.findByText(/ 1 message that hasn't been sent yet would be lost\.$/);
  await press("Log out");
  expect((await screen.findByRole("alert")).textContent).toBe(
    "Some of your messages haven't been sent yet. Try again later, or sign out anyway and lose them.",
  );
  // After this failure too, logging out stops until the person insists.
  expect(onSignedOut).not.toHaveBeenCalled();
});

test("whoever logs out is told of the words, edits and deletions that nobody else has", async () => {
  const { state, store } = await showApp("Yves");
  // Puts a change into the outbox that belongs to no visible message of its own; its type inside
  // the JSON tells edits, deletions and reactions apart.
  const wait = (messageId: string, type: string) => {
    const payloadJson = JSON.stringify({ type, target: messageId, text: "Better" });
    return store.putOutbox({ messageId, cls: "control", visible: false, payloadJson } as OutboxRecord);
  };
  await wait("1", "edit");
  await wait("2", "delete");
  // A reaction waits as well, but it must count neither as an edit nor as a deletion: both
  // sentences below still say 1.
  await wait("3", "reaction");
  const note = () => screen.getByText(/^Your chats stay on Vantro/).textContent;
  await press("Leave");
  // The outbox is read from the database, so the sentence appears only some time after the dialog
  // has opened.
  await waitFor(() => expect(note()).toMatch(/ 1 message that you've deleted would stay for everybody\.$/));
  // The field in which they were writing has lost the focus just now.
  const local = { c1: { draft: "Dear Ben" }, c2: { draft: " " }, gone: { draft: "Hello" } };
  // Of the three drafts only the one in c1 counts: c2 holds nothing but a space, and "gone"
  // belongs to no conversation in the list. That makes the 1 in the sentence below.
  const conversations = byId(makeConversation("c1"), makeConversation("c2"));
  act(() =>
    state.update((last) => ({ ...last, conversations, local: local as unknown as AppState["local"] })),
  );
  expect(note()).toContain(
    " 1 edit that hasn't been sent yet would be lost. 1 message that you've begun to write would be lost.",
  );
});

test("the saved accounts keep their places and the open one its newest name", async () => {
  // The first argument has to be the name under which showApp opens its store, or "Vera" wouldn't
  // be recognized as the open account.
  await addSavedAccount("Vera", { userId: "old", username: "vera" }, "Old name");
  await addSavedAccount("other", { userId: "other", username: "wim" }, "Wim");
  const { state } = await showApp("Vera");
  // The state's name may still be a stand-in.
  await waitFor(() => expect(screen.getByRole("status").textContent).toBe("Old name,Wim"));
  // Until the state is synced the saved name stands. Afterwards the name in the state replaces it,
  // and the account keeps its place before Wim.
  act(() => state.update((last) => ({ ...last, synced: true })));
  await waitFor(() => expect(screen.getByRole("status").textContent).toBe("Vera,Wim"));
  act(() =>
    state.update((last) => ({ ...last, me: last.me && { ...last.me, displayName: "Vera at work" } })),
  );
  await waitFor(() => expect(screen.getByRole("status").textContent).toBe("Vera at work,Wim"));
  await press("Switch");
  const choices = screen.getAllByRole("button", { name: /^Switch to/ });
  // The pressed state marks the account that is open, so a screen reader can tell it from the
  // others.
  expect(
    choices.map((choice) => ["aria-label", "aria-pressed"].map((name) => choice.getAttribute(name))),
  ).toEqual([
    [expect.stringMatching(/^Switch to Vera at work \(@/), "true"],
    ["Switch to Wim (@wim)", "false"],
  ]);

  // Wim is only an entry in the list, with no account behind it on this computer. Choosing it
  // fails, and the entry then disappears while Vera stays open.
  await press("Switch to Wim (@wim)");
  expect((await screen.findByRole("alert")).textContent).toContain("This account was removed");
  await waitFor(() => expect(screen.getByRole("status").textContent).toBe("Vera at work"));
});

test("what keeps the account from being left is said in the dialog, wherever it was asked for", async () => {
  const { state } = await showApp("Xena");
  act(() =>
    state.update((last) => ({ ...last, call: { ...last.call, phase: "connected" } as typeof last.call })),
  );
  // Add is pressed in the panel with no dialog open, so the refusal has to open one itself to be
  // seen.
  await press("Add");
  expect((await screen.findByRole("alert")).textContent).toBe("Leave your call before switching accounts.");
  // The button stays usable, so the person can try again once the call has ended.
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Add account" }).disabled).toBe(false);
  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("an account in which something is still unsaved is left only after a question", async () => {
  const { stop } = await showApp("Zoe");
  // The question receives the function that goes on with leaving. Calling it, as done below, is
  // the answer "yes"; until then the engine must keep running.
  const question = vi.fn<(leave: () => void) => void>();
  // What askBeforeLeaving returns is run at the end of the test, so the question doesn't linger
  // for later tests.
  onTestFinished(askBeforeLeaving(question));
  await press("Add");
  expect(stop).not.toHaveBeenCalled();
  act(() => question.mock.lastCall?.[0]());
  await waitFor(() => expect(stop).toHaveBeenCalledOnce());
});

test("what would be lost with the page is told before the account is left, on either way", async () => {
  const { stop } = await showApp("Ava");
  // The hold is released in the same way when the test ends, even if an expectation fails before.
  onTestFinished(holdPage());
  await press("Leave");
  await screen.findByText(/ What you haven't sent or saved here would be lost\.$/);
  await press("Stay signed in");
  // Adding an account shows no logout dialog, so the same warning comes as a question of its own.
  // Staying leaves the engine alone, and the next press asks again.
  await press("Add");
  await press("Stay here");
  expect(stop).not.toHaveBeenCalled();
  await press("Add");
  // The panel has a button called "Leave" too, so the search is kept within the dialog.
  const question = within(screen.getByRole("dialog", { name: "Leave without sending?" }));
  await userEvent.click(question.getByRole("button", { name: "Leave" }));
  await waitFor(() => expect(stop).toHaveBeenCalledOnce());
});
