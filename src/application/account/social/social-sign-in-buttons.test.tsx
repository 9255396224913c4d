/*
 * Presses the rendered provider buttons against a running test service. In most tests a mocked
 * desktop host stands between them: it visits the provider's form and brings back a receipt, which
 * the page sends to `/complete` for a session grant. The tests bend that path by queueing refusals
 * or delays at the service, or by changing what the host's mocks do. They then check what the
 * person sees, what was sent, and whether the host was told that the receipt is finished with.
 */
import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SessionGrant } from "../../../../contract/accounts/account-records";
import type { SocialFlow, SocialReceipt, VantroDesktop } from "../../../../desktop/shared/bridge";
import { request } from "../../../../service/testing/client";
import { newPerson } from "../../../../service/testing/people";
import { type ProviderForm, visitProvider } from "../../../../service/testing/provider";
import { ApiClient } from "../../api/api";
import { ReadableError } from "../../readable-error";
import { servePage } from "../testing/served-page";
import { startSocialSignIn } from "./social-sign-in";
import { SocialSignInButtons } from "./social-sign-in-buttons";

const page = servePage();
const api = new ApiClient("");
const onSignedIn = vi.fn(async (_grant: SessionGrant) => {});
const onStepChange = vi.fn();

/** The host, as far as a provider sign-in needs it, with a person who fills in the provider's form. */
function hostFor(form: ProviderForm) {
  const socialAuthorize = vi.fn(async ({ url, id }: SocialFlow): Promise<SocialReceipt> => {
    // The visit ends at an address that carries the receipt in its fragment, and `slice(1)` drops
    // the leading "#".
    const link = new URLSearchParams((await visitProvider(url, form)).hash.slice(1));
    const receipt = link.get("receipt");
    // A cancelled form leaves no receipt. This message is the one the person gets to read in the
    // alert.
    if (!receipt) throw new Error("Sign-in cancelled.");
    return { id, receipt };
  });
  const host = {
    state: async () => ({ browserHandoff: false }),
    socialAuthorize,
    cancelSocial: vi.fn(async (_id: string) => {}),
    finishSocial: vi.fn(async (_id: string) => {}),
    resumeSocial: vi.fn<VantroDesktop["resumeSocial"]>(async () => null),
    onSocialReturn: vi.fn((_callback: () => void) => () => {}),
  };
  window.vantroDesktop = host as unknown as VantroDesktop;
  return host;
}

function show() {
  return render(<SocialSignInButtons api={api} onSignedIn={onSignedIn} onStepChange={onStepChange} />);
}

const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));
/**
 * The bodies of the completions so far, in order, which show what was sent along at each try.
 */
const completions = () =>
  vi
    .mocked(fetch)
    .mock.calls.filter(([url]) => String(url).endsWith("/complete"))
    .map(([, init]) => JSON.parse(String(init?.body)));

beforeEach(() => {
  // `onSignedIn` and `onStepChange` are shared by the tests, so calls left from an earlier one
  // would spoil the counts.
  vi.clearAllMocks();
  // The spy has no implementation of its own: requests still go through, and `completions` can
  // read them.
  vi.spyOn(globalThis, "fetch");
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  // Without this, the pop-up test, which sets up no host, would find the one of an earlier test.
  delete window.vantroDesktop;
});

test("an invitation and a two-step code are asked for when the service wants them", async () => {
  const host = hostFor({ email: "ada@example.test", name: "Ada" });
  // A refusal is used up by one completion, so each is queued just before the step that is to meet
  // it.
  const refuse = (code: string, message: string) =>
    page.service.trouble({ kind: "refuse", path: "/v2/auth/social/complete", status: 403, code, message });
  refuse("invite_required", "You need an invitation.");
  show();
  await press("Continue with Discord");
  const invitation = await screen.findByLabelText("Invitation code");
  expect(document.activeElement).toBe(invitation);
  // A missing invitation opens the next step and isn't shown as an error. The provider buttons
  // give way to it because `onStepChange` is passed.
  expect(screen.queryByRole("alert")).toBeNull();
  expect(screen.queryByRole("button", { name: /Continue with/ })).toBeNull();
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Continue" }).disabled).toBe(true);

  refuse("invalid_invite", "That invitation doesn't work.");
  // The spaces around the code are trimmed before sending, and Enter works although no form
  // surrounds the field.
  await userEvent.type(invitation, " welcome {Enter}");
  expect((await screen.findByRole("alert")).textContent).toBe("That invitation doesn't work.");
  refuse("totp_required", "Enter the code.");
  // The field has kept the invitation, so pressing the button sends "welcome" again without
  // typing.
  await press("Continue");
  await userEvent.type(await screen.findByLabelText("Authenticator or backup code"), "123456{Enter}");

  await waitFor(() => expect(host.finishSocial).toHaveBeenCalledOnce());
  expect(onSignedIn).toHaveBeenCalledOnce();
  expect(onSignedIn.mock.calls[0]?.[0].account.email).toBe("ada@example.test");
  // Four tries in all: the first with nothing, two with the invitation alone, and the last with
  // the two-step code added to it. The receipt was fetched from the provider once for all of them.
  expect(completions().map(({ inviteCode, totpCode }) => [inviteCode, totpCode])).toEqual([
    [undefined, undefined],
    ["welcome", undefined],
    ["welcome", undefined],
    ["welcome", "123456"],
  ]);
  // False comes at mounting, true at the press, and false at the end. Moving from the provider's
  // window to the follow-up in between isn't reported, because `inStep` stays true.
  await waitFor(() => expect(onStepChange.mock.calls).toEqual([[false], [true], [false]]));
});

test("a provider that was cancelled says so, and the buttons are back", async () => {
  hostFor({ email: "ada@example.test", name: "Ada", decision: "cancel" });
  show();
  await press("Continue with Google");
  expect((await screen.findByRole("alert")).textContent).toBe("Sign-in cancelled.");
  expect(await screen.findByRole("button", { name: "Continue with Google" })).toBeTruthy();
});

test("what comes after the sign-in was given up has no effect", async () => {
  const host = hostFor({ email: "late@example.test", name: "Late" });
  // The host's usual answer is kept, so that it can be given late here and at once further down.
  const visit = host.socialAuthorize.getMockImplementation();
  let comeBack = () => {};
  host.socialAuthorize.mockImplementation(async (flow) => {
    await new Promise<void>((resolve) => {
      comeBack = resolve;
    });
    return visit?.(flow) ?? expect.unreachable("the provider is there");
  });
  show();
  await press("Continue with Google");
  await waitFor(() => expect(host.socialAuthorize).toHaveBeenCalled());
  await press("Cancel sign-in");
  expect(host.cancelSocial).toHaveBeenCalledWith(host.socialAuthorize.mock.calls[0]?.[0].id);
  comeBack();
  // Waits until the host has really delivered its late receipt. Otherwise the empty list below
  // would prove nothing.
  await host.socialAuthorize.mock.results[0]?.value;
  expect(completions()).toEqual([]);

  host.socialAuthorize.mockImplementation(visit ?? expect.unreachable("the provider is there"));
  // The delay leaves time to cancel while the completion is already on its way.
  page.service.trouble({ kind: "delay", path: "/v2/auth/social/complete", ms: 100 });
  await press("Continue with Google");
  await waitFor(() => expect(completions()).toHaveLength(1));
  await press("Cancel sign-in");
  // The receipt is spent all the same.
  await waitFor(() => expect(host.finishSocial).toHaveBeenCalledOnce());
  // The service has accepted the receipt, so the host is told to drop it, but the grant isn't
  // passed on after the cancelling.
  expect(onSignedIn).not.toHaveBeenCalled();
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a sign-in that came back while the page was restarting is completed", async () => {
  const host = hostFor({ email: "back@example.test", name: "Back" });
  const { signal } = new AbortController();
  // Begins the sign-in outside the component, as a page before the restart would have, with no
  // window because the host does the authorizing. `resumeSocial` then hands the result to the
  // newly shown buttons.
  const returned = await startSocialSignIn(api, null, "google", { mode: "login" }, signal);
  host.resumeSocial.mockResolvedValueOnce(returned);
  show();
  await waitFor(() => expect(host.finishSocial).toHaveBeenCalledWith(returned.id));
  expect(onSignedIn).toHaveBeenCalledOnce();
});

test("a refused sign-in isn't tried again at the next start, and one without network is", async () => {
  const host = hostFor({ email: "taken@example.test", name: "Taken" });
  const answer = { kind: "refuse", path: "/v2/auth/social/complete", message: "No." } as const;
  show();
  // A 503 decides nothing about the receipt, so the host isn't told to drop it.
  page.service.trouble({ ...answer, status: 503, code: "busy" });
  await press("Continue with Google");
  await screen.findByRole("alert");
  expect(host.finishSocial).not.toHaveBeenCalled();
  page.service.trouble({ ...answer, status: 409, code: "email_taken" });
  await press("Continue with Google");
  await screen.findByText("No.");
  // This one call belongs to the 409, which is a final answer.
  expect(host.finishSocial).toHaveBeenCalledOnce();
});

test("a refusal of the session by the app is shown", async () => {
  const host = hostFor({ email: "other@example.test", name: "Other" });
  onSignedIn.mockRejectedValueOnce(new ReadableError("That is somebody else's account."));
  show();
  await press("Continue with Google");
  expect((await screen.findByRole("alert")).textContent).toBe("That is somebody else's account.");
  // The service had already granted the session when the app turned it down, so the receipt is
  // finished with all the same.
  expect(host.finishSocial).toHaveBeenCalledOnce();
});

test("a signed-in account connects a provider", async () => {
  hostFor({ email: "mail@example.test", name: "Lin" });
  const { token, password } = await newPerson(page.service, "Lin");
  // Connecting needs the account's own token, unlike the sign-ins above, whose client has no
  // credentials.
  const own = new ApiClient("", { token: () => token, reauthenticate: async () => false });
  const onLinked = vi.fn();
  render(<SocialSignInButtons api={own} mode="link" password={password} onLinked={onLinked} />);
  await press("Connect Apple");
  await waitFor(() => expect(onLinked).toHaveBeenCalledOnce());
  // Asks the service itself, since `onLinked` alone wouldn't show that the identity was stored.
  const { body } = await request(page.service.origin, "GET /v2/account/identities", null, token);
  expect(body.identities).toMatchObject([{ provider: "apple", email: "mail@example.test" }]);
});

test("the providers are asked for again once the network is back", async () => {
  page.service.trouble({ kind: "refuse", path: "/v2/auth/social/config", status: 503, code: "busy" });
  show();
  await screen.findByRole("alert");
  // Lets the buttons begin to listen.
  await act(async () => {});
  // The refusal above was used up by the first load, so the load that this event sets off
  // succeeds.
  window.dispatchEvent(new Event("online"));
  await screen.findByRole("button", { name: "Continue with Google" });
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a browser that blocks the window gets told before anything is started", async () => {
  // `window.open` returns null when the browser blocks a pop-up.
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  show();
  await press("Continue with Google");
  expect(screen.getByRole("alert").textContent).toBe("Allow pop-ups for Vantro, then try again.");
  // The window opens empty, within the click, and gets its address later. Browsers tend to block
  // one that is opened only after a request.
  expect(open).toHaveBeenCalledWith("about:blank", "_blank", "popup,width=500,height=700");
  // The list of providers is the only thing asked for, so no sign-in was begun at the service that
  // nobody could finish.
  expect(vi.mocked(fetch).mock.calls.map(([url]) => url)).toEqual(["/v2/auth/social/config"]);
});
