/*
 * Renders the dialog for a signed-in user against a server whose feature names and answers are
 * picked per test. Those names decide which shape of the dialog appears: "community-channels"
 * brings the full form, and without it the simple one is drawn. The tests then act through roles
 * and labels, and check what leaves the dialog: recorded requests, the close callback, calls to
 * the shell's open, the address and the notices.
 */
import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ApiError } from "../application/api/api";
import { ShellDialogsProvider } from "../application/navigation/shell-dialogs";
import { serverWith } from "../community/testing/server";
import { makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import CreateCommunityDialog from "./create-community-dialog";

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const choose = (name: string) => userEvent.click(screen.getByRole("radio", { name }));

it("tries for the same community until it has it", async () => {
  const onClose = vi.fn();
  // Each POST takes one entry off the front, so the first attempt fails and the second gets the
  // community. A third would find nothing left.
  const answers = [new ApiError(0, "network", "Can't reach the server."), { org: makeOrg("o1") }];
  const templates = [{ id: "rocket", categories: [{ name: "Pad", channels: [{ name: "launch" }] }] }];
  const engine = await renderSignedIn(<CreateCommunityDialog onClose={onClose} />, {
    state: { server: serverWith("community-channels", "community-templates") },
    answers: { "GET /v1/community-templates": { templates }, "POST /v1/orgs": () => answers.shift() },
  });
  await press("Create community");
  expect(screen.getByRole("alert").textContent).toContain("Give the community a name.");
  await userEvent.type(screen.getByLabelText("Name"), " Makers ");
  await userEvent.click(await screen.findByRole("radio", { name: "rocket", description: "Pad" }));
  expect(screen.getByText("Pad: #launch")).toBeDefined();
  // Listing it brings up the cards for who can join, which makes "Anyone" choosable. Going back to
  // private hides them while "open" is still held in state, so the "invite" expected below shows
  // that a hidden choice isn't sent.
  await choose("Listed in Discover");
  await choose("Anyone");
  await choose("Only people I invite");
  await press("Create community");
  expect((await screen.findByRole("alert")).textContent).toContain("Can't reach the server.");
  await press("Create community");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());

  const [first, second] = engine.requests.filter(({ route }) => route === "POST /v1/orgs");
  expect(first?.body).toMatchObject({
    name: "Makers",
    kind: "community",
    template: "rocket",
    visibility: "private",
    joinPolicy: "invite",
  });
  // The form stays filled in after the failure, so the retry has to carry the very same body.
  expect(second?.body).toEqual(first?.body);
});

it("leads to the plan that a pasted link is about, and to no other place", async () => {
  const open = vi.fn();
  await renderSignedIn(
    <ShellDialogsProvider value={{ open }}>
      <CreateCommunityDialog onClose={() => {}} />
    </ShellDialogsProvider>,
    { state: { server: serverWith("community-channels", "template-links") } },
  );
  const field = screen.getByLabelText("Or start from a template link");
  await userEvent.type(field, "https://elsewhere.example/template/abcdef12{Enter}");
  expect(screen.getByRole("alert").textContent).toContain("That isn't a template link.");
  await userEvent.clear(field);
  await userEvent.type(field, "https://vantro.example/template/abcdef12{Enter}");
  // The form's own button doesn't pass it over.
  await press("Create community");
  // One call comes from Enter and one from the button. The foreign link adds none, and the code
  // typed in lower case arrives in upper case.
  const led = [{ kind: "template", code: "ABCDEF12" }];
  expect(open.mock.calls).toEqual([led, led]);
});

it("starts a team where the service knows nothing else", async () => {
  const engine = await renderSignedIn(<CreateCommunityDialog onClose={() => {}} />, {
    state: { server: serverWith() },
    answers: { "POST /v1/orgs": { org: makeOrg("o1") } },
  });
  expect(screen.queryByRole("radio")).toBeNull();
  await userEvent.type(screen.getByLabelText("Name"), "Acme");
  await press("Create community");
  await vi.waitFor(() => expect(window.location.pathname).toBe("/workspace/invitations"));
  // The simple dialog hands over the kind "team" here, yet the request has to go out without it.
  expect(engine.requests[0]?.body).not.toHaveProperty("kind");
});

it("leaves whoever has closed it meanwhile where they are", async () => {
  let answer = (_made: unknown) => {};
  // Held open by hand, so that the answer can arrive after the dialog has gone.
  const answered = new Promise((resolve) => {
    answer = resolve;
  });
  const closed = vi.fn();
  const engine = await renderSignedIn(<CreateCommunityDialog onClose={closed} />, {
    state: { server: serverWith() },
    answers: { "POST /v1/orgs": () => answered },
  });
  const { pathname } = window.location;
  await userEvent.type(screen.getByLabelText("Name"), "Acme");
  await press("Create community");
  cleanup();
  answer({ org: makeOrg("o1", { name: "Acme" }) });
  // The notice marks the end of the request. Only after it does it mean something that the address
  // is unchanged and the callback wasn't called.
  await vi.waitFor(() =>
    expect(engine.state.get().notices).toEqual([expect.objectContaining({ text: "Acme was created." })]),
  );
  expect([window.location.pathname, closed.mock.calls]).toEqual([pathname, []]);
});
