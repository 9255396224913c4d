/*
 * Runs the whole roles page against a served account and checks what happens when two people work
 * on the same roles. One engine has the page open and is driven through its buttons, while a
 * second one changes the same community through the API calls, before or in the middle of an edit.
 * What was saved is then read back through the second engine, so that a passing test speaks of the
 * service and not only of what the page shows. Some tests also make requests fail or arrive late,
 * to see that nothing is lost or made twice.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { RoleRecord } from "../../../contract/communities/role-records";
import { servePage } from "../../application/account/testing/served-page";
import { newRequestId } from "../../application/api/request-id";
import { refreshAll } from "../../application/engine/connection/refresh";
import type { Engine } from "../../application/engine/engine";
import { EngineProvider } from "../../application/state/engine-context";
import { type LivePerson, liveAccount } from "../../testing/two-people";
import { createCommunityChannel } from "../channels/channels-api";
import { addMembersDirectly } from "../invitations/invitations-api";
import { updateMember } from "../members/members-api";
import { createOrg, fetchOrgDetail } from "../org-api";
import { saveOverwrite } from "../permissions/overwrites-api";
import {
  addRoleMember,
  createRole,
  deleteRole,
  fetchCommunityRoles,
  saveEveryonePermissions,
  saveRoleExtras,
  saveRoleOrder,
  updateRole,
} from "./roles-api";
import RolesPage from "./roles-page";

/**
 * One service for the whole file, which can be told to spoil a coming request through its
 * "trouble".
 */
const page = servePage();

const club = { name: "Windowsill Club", description: "", kind: "community" } as const;
/**
 * What createRole requires besides a name, with no powers, so that each test states only what
 * matters to it.
 */
const plain = { description: null, color: null, permissions: [], denies: [] };

let ada: LivePerson;
let ben: Engine;
let orgId: string;

/** Ada has the page open. Ben is another owner, who works on his own device. */
beforeEach(async () => {
  // The random ending gives each test an account name of its own.
  ada = await liveAccount(page.service, `Ada${Math.random().toString(36).slice(2)}`);
  // This engine is a second device of Ada's account, so it has an owner's rights in the community
  // without being invited. To the open page its changes still come from elsewhere.
  ben = (await ada.secondDevice()).engine;
  orgId = (await createOrg(ada.engine, club, newRequestId())).id;
});

/**
 * Makes the roles before the page is drawn, one after another and not in parallel, because their
 * order in the list follows the order in which they were made. They come back in the order of the
 * names.
 */
async function openPage(...names: string[]): Promise<RoleRecord[]> {
  const roles: RoleRecord[] = [];
  for (const name of names) roles.push(await createRole(ben, orgId, { ...plain, name }));
  await openPageOf(ada.engine);
  return roles;
}

/**
 * Ends only when "Base roles" is on the screen, so that tests can go on with queries that don't
 * wait. It takes any engine, as some tests look at the page as somebody who isn't an owner.
 */
async function openPageOf(engine: LivePerson["engine"]): Promise<void> {
  const detail = await fetchOrgDetail(engine, orgId);
  render(
    <EngineProvider engine={engine}>
      <RolesPage title="Roles" detail={detail} />
    </EngineProvider>,
  );
  onTestFinished(cleanup);
  await screen.findByText("Base roles");
}

/**
 * Asks the service each time, past anything the page may be holding.
 */
const rolesNow = async () => (await fetchCommunityRoles(ben, orgId)).roles;
const button = (name: string) => screen.findByRole("button", { name });
const press = async (name: string) => userEvent.click(await button(name));
/**
 * Waits until there is no dialog at all, so a question left open over the editor would fail it as
 * well.
 */
const isClosed = () => waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());

// The name is changed on both sides and has to be asked about. The permissions start empty and get
// a different key from each side, so they can be joined without a question.
test("what two people change about a role at once goes together, and where they disagree one is asked", async () => {
  const [crew] = await openPage("Crew");
  if (!crew) throw new Error("There is no role");
  await userEvent.click(screen.getByText("Crew"));
  const name = () => screen.getByRole<HTMLInputElement>("textbox", { name: "Role name" });
  await userEvent.clear(name());
  await userEvent.type(name(), "Sailors");
  await userEvent.click(screen.getByRole("tab", { name: "Permissions" }));
  await userEvent.click(screen.getByRole("checkbox", { name: "Grant: Make polls" }));
  // Sent while Ada's changes are still unsaved. It is based on the role as it was made, which is
  // still the newest, so the service takes it.
  await updateRole(ben, crew, { name: "Pirates", permissions: ["channels.create"] });

  const asked = await screen.findByRole("alert");
  within(asked).getByText("Role name: now “Pirates”");
  // As long as the name is disputed, Save stays disabled even though the name itself is a valid
  // one.
  expect((await button("Save")).hasAttribute("disabled")).toBe(true);
  await press("Keep mine");
  await press("Save");
  await isClosed();
  const [saved] = await rolesNow();
  // Ada's name has won, but Ben's channels.create is still there: "Keep mine" settles only the
  // disputed field and doesn't put the whole draft over his. Sorted, as the order of the keys
  // doesn't matter.
  expect([saved?.name, saved?.permissions.toSorted()]).toEqual([
    "Sailors",
    ["channels.create", "messages.polls"],
  ]);
});

// Goes through both places where a first save can break off: after the role was made but before
// the answer came, and between the role and its extras.
test("a new role whose first save breaks off is finished by the next, and made once", async () => {
  await openPage();
  await press("Create role");
  await userEvent.click(screen.getByRole("menuitem", { name: "Blank role" }));
  await userEvent.type(screen.getByRole("textbox", { name: "Role name" }), "Crew");
  await userEvent.click(screen.getByRole("switch", { name: /Let anyone @mention/ }));
  // Arranges the trouble, tries to save and waits for the error, which also shows that the dialog
  // is still open for the next attempt.
  const fail = async (order: Parameters<typeof page.service.trouble>[0]) => {
    page.service.trouble(order);
    await press("Save");
    await screen.findByRole("alert");
  };
  await fail({ kind: "cut", method: "POST", path: `/v1/orgs/${orgId}/roles` });
  // The role is there although the editor was never told, as "cut" loses the answer and not the
  // request. Its id is needed to break the next step.
  const [made] = await rolesNow();
  const path = `/v1/roles/${made?.id}/extras`;
  await fail({ kind: "refuse", path, status: 500, code: "broken", times: 2 });
  // Saves with Enter instead of the button, and so covers the hidden submit button of the form,
  // too.
  await userEvent.type(screen.getByRole("textbox", { name: "Role name" }), "{Enter}");
  await isClosed();
  // An array must match in length as well, so a second "Crew" made by one of the repeated attempts
  // would fail here.
  expect(await rolesNow()).toMatchObject([{ name: "Crew", extras: { mentionable: true } }]);
});

// The first request made the role as "Crew", but its answer was lost. The name then grows to "Crew
// two", and this must reach the service instead of being answered with the role from the first
// attempt.
test("what is changed after a lost answer isn't lost with it", async () => {
  await openPage();
  await press("Create role");
  await userEvent.click(screen.getByRole("menuitem", { name: "Blank role" }));
  const name = screen.getByRole("textbox", { name: "Role name" });
  await userEvent.type(name, "Crew");
  page.service.trouble({ kind: "cut", method: "POST", path: `/v1/orgs/${orgId}/roles` });
  await press("Save");
  await screen.findByRole("alert");
  await userEvent.type(name, " two{Enter}");
  await isClosed();
  expect((await rolesNow()).map((role) => role.name)).toContain("Crew two");
});

// A role can't be given automatically and carry powers at once. The draft passes through that
// forbidden state and leaves it again, and both changes then go out with one press of Save.
test("a role that people got by themselves takes powers in the save that ends this", async () => {
  const [crew] = await openPage("Crew");
  if (!crew) throw new Error("There is no role");
  await saveRoleExtras(ben, crew, { autoAssign: { mode: "everyone", before: null } });
  // The editor has to open with the new extras, so the test waits until the row shows that they
  // have arrived.
  await screen.findByText(/given automatically/);
  await userEvent.click(screen.getByText("Crew"));
  await userEvent.click(screen.getByRole("tab", { name: "Permissions" }));
  await userEvent.click(screen.getByRole("checkbox", { name: "Grant: Make polls" }));
  // Nothing is wrong with the name here. What holds the save is the conflict between the new power
  // and the automatic giving, which is settled on the other tab.
  expect((await button("Save")).hasAttribute("disabled")).toBe(true);
  await userEvent.click(screen.getByRole("tab", { name: "Display" }));
  await userEvent.selectOptions(screen.getByLabelText("Give this role automatically"), "Nobody");
  await press("Save");
  await isClosed();
  expect(await rolesNow()).toMatchObject([
    { permissions: ["messages.polls"], extras: { autoAssign: { mode: "none" } } },
  ]);
});

// An editor that took a missing role for null would treat it as a new one and make it again with
// the next save.
test("a role that somebody else deletes while it is open isn't made anew", async () => {
  const [crew] = await openPage("Crew");
  if (!crew) throw new Error("There is no role");
  await userEvent.click(screen.getByText("Crew"));
  // Makes the draft differ from what is stored, so that there is something to save.
  await userEvent.type(screen.getByRole("textbox", { name: "Role name" }), "s");
  await updateRole(ben, crew, { archived: true });
  await deleteRole(ben, crew.id);
  // Matches the text "Crew" exactly, so the dialog's title "Edit role - Crew" doesn't count. Once
  // the row has gone, the page knows of the deletion, and only then is saving worth testing.
  await waitFor(() => expect(screen.queryByText("Crew")).toBeNull());
  await press("Save");
  expect((await screen.findByRole("alert")).textContent).toBe("That role isn't there any more.");
  expect(await rolesNow()).toEqual([]);
});

test("whoever archives a role that keeps people out is told that they come in", async () => {
  const { id: subject } = await createRole(ben, orgId, { ...plain, name: "Exile" });
  const form = {
    name: "square",
    topic: "",
    categoryId: null,
    kind: "PUBLIC",
    voice: false,
    format: "text",
  } as const;
  const channel = await createCommunityChannel(ben, orgId, { ...form, options: {} }, newRequestId());
  const target = { type: "channel", id: channel.id } as const;
  // The denial is what makes the role one that keeps people out. It is saved before the page
  // opens, so that the first answer the page gets already tells of it.
  await saveOverwrite(ben, orgId, target, { subject, allow: [], deny: ["channels.view"] });
  await openPage();
  await press("Archive Exile");
  within(screen.getByRole("dialog")).getByText(/^It also keeps people out of channels/);
});

// Eve has her powers through the role alone, so losing it or a part of it would cost her
// something. All three ways are tried: archiving the role, leaving it and taking a power from it.
test("whoever takes something from a role of their own is asked first", async () => {
  const eve = await liveAccount(page.service, `Eve${Math.random().toString(36).slice(2)}`);
  await addMembersDirectly(ben, orgId, [eve.userId]);
  const permissions = ["roles.manage", "roles.assign"];
  const { id } = await createRole(ben, orgId, { ...plain, name: "Keepers", permissions });
  await addRoleMember(ben, id, eve.userId);
  // Her engine has to learn of the community and of her role before the page is opened with it.
  await refreshAll(eve.engine);
  await openPageOf(eve.engine);

  await press("Archive Keepers");
  await within(screen.getByRole("dialog")).findByText(/^You have it yourself/);
  await press("Cancel");
  await userEvent.click(screen.getByText("Keepers"));
  await userEvent.click(screen.getByRole("tab", { name: "Manage Members" }));
  await userEvent.click(await screen.findByRole("button", { name: /^Remove Eve/ }));
  // Looked up by its title each time, because the question stands over the editor, which has a
  // Cancel button of its own. It also comes up twice, as a new dialog.
  const asked = () => within(screen.getByRole("dialog", { name: "Take this from yourself?" }));
  await userEvent.click(asked().getByRole("button", { name: "Cancel" }));
  await userEvent.click(screen.getByRole("tab", { name: "Permissions" }));
  await userEvent.click(screen.getByRole("checkbox", { name: "Grant: Assign roles" }));
  await press("Save");
  // The question is open and nothing has been agreed to: both powers are still there, and the
  // count of 1 shows that the Cancel before really left her in the role.
  expect((await rolesNow())[0]).toMatchObject({ permissions, memberCount: 1 });
  await userEvent.click(asked().getByRole("button", { name: "Take it from me" }));
  await isClosed();
  expect((await rolesNow())[0]?.permissions).toEqual(["roles.manage"]);
});

// Max is the only one left to offer. Eve has the role already, Gus is a guest, and the owner
// doesn't answer to Eve. The list is there without a search, as the community is small.
test("whoever may only give roles is offered the people to whom they can", async () => {
  const [eve, gus, max] = await Promise.all(
    ["Eve", "Gus", "Max"].map((name) =>
      liveAccount(page.service, `${name}${Math.random().toString(36).slice(2)}`),
    ),
  );
  if (!eve || !gus || !max) throw new Error("Not everybody has come");
  await addMembersDirectly(ben, orgId, [eve.userId, gus.userId, max.userId]);
  await updateMember(ben, orgId, gus.userId, { role: "GUEST" });
  const { id } = await createRole(ben, orgId, { ...plain, name: "Greeters", permissions: ["roles.assign"] });
  await addRoleMember(ben, id, eve.userId);
  await refreshAll(eve.engine);
  await openPageOf(eve.engine);

  await userEvent.click(screen.getByText("Greeters"));
  // Without roles.manage she gets this text and not the one about powers beyond hers. The members
  // tab has to work all the same, as giving a role doesn't need the right to edit it.
  screen.getByText("You can see this role but not change it.");
  await userEvent.click(screen.getByRole("tab", { name: "Manage Members" }));
  const offered = () => screen.getAllByRole("option").map(({ textContent }) => textContent);
  await waitFor(() => expect(offered()).toEqual([expect.stringMatching(/^Max/)]));
});

// Ben turns One, Two, Three into Three, Two, One. There One is already at the end and stays. Had
// the move been made in the old order and saved, the result would have been Two, One, Three.
test("a move is made in the order that others have left", async () => {
  const ids = (await openPage("One", "Two", "Three")).map(({ id }) => id);
  await saveRoleOrder(ben, orgId, ids.toReversed());
  await press("Move One down");
  await vi.waitFor(async () => {
    const names = (await rolesNow()).map(({ name }) => name);
    expect(names).toEqual(["Three", "Two", "One"]);
  });
  // For those who don't see it.
  await screen.findByText("One: 3 of 3");
});

// Ben's order arrives between Ada's press and her request. His is Three, One, Two, and One moved
// down in it gives Three, Two, One. Her first attempt was reckoned from the old order and would
// have given Two, One, Three.
test("a move that meets somebody else's is made once more, over theirs", async () => {
  const [one = "", two = "", three = ""] = (await openPage("One", "Two", "Three")).map(({ id }) => id);
  const { api } = ada.engine;
  // Bound to its api, as it is called below as a plain function and would otherwise lose its
  // "this".
  const send = api.send.bind(api);
  let isFirst = true;
  api.send = async (method, place, options) => {
    const isMet = method === "PUT" && isFirst;
    // Cleared before Ben's save is awaited, so that only the first PUT is met and the repeated one
    // goes through. Ben's own request uses another engine and doesn't pass through here.
    if (isMet) isFirst = false;
    if (isMet) await saveRoleOrder(ben, orgId, [three, one, two]);
    return send(method, place, options);
  };
  await press("Move One down");
  await vi.waitFor(async () => {
    const names = (await rolesNow()).map(({ name }) => name);
    expect(names).toEqual(["Three", "Two", "One"]);
  });
});

test("a finger takes a role below the last one", async () => {
  await openPage("One", "Two", "Three");
  // Null while a row carries no data-drag, that is while the order can't be changed, which is why
  // it is asked again until both rows are there.
  const rowOf = (name: string) => screen.getByText(name).closest<HTMLElement>("[data-drag]");
  const [one, three] = await vi.waitFor(() => {
    const [first, last] = [rowOf("One"), rowOf("Three")];
    if (!first || !last) throw new Error("The roles can't be moved yet");
    return [first, last] as const;
  });
  // The test supplies the layout itself: the row of Three reaches from 100 to 150, and whatever
  // point is asked about lies on it. The finger ends at 140, in the lower half, and so the role
  // goes after Three and not before it.
  three.getBoundingClientRect = () => new DOMRect(0, 100, 300, 50);
  document.elementFromPoint = () => three;
  const finger = { pointerId: 1, pointerType: "touch", button: 0, buttons: 1, clientX: 9 };
  fireEvent.pointerDown(one, { ...finger, clientY: 9 });
  // The drag has begun only when the ghost is there. A move sent earlier would come before there
  // is anything to drag.
  await waitFor(() => expect(document.querySelector(".drag-ghost")).not.toBeNull());
  fireEvent.pointerMove(one, { ...finger, clientY: 140 });
  fireEvent.pointerUp(one, { ...finger, clientY: 140 });
  await vi.waitFor(async () => {
    const names = (await rolesNow()).map(({ name }) => name);
    expect(names).toEqual(["Two", "Three", "One"]);
  });
});

// Ada adds members.invite while Ben takes messages.polls away. The two keys don't touch, so the
// save has to hold both changes, although the request sends a whole list and not the differences.
test("what everyone may do keeps what somebody else has changed about it", async () => {
  await openPage();
  await userEvent.click(screen.getByText("Default permissions"));
  await userEvent.click(screen.getByRole("checkbox", { name: "Grant: Invite people" }));
  const { everyone } = await fetchCommunityRoles(ben, orgId);
  const others = everyone?.permissions.filter((key) => key !== "messages.polls") ?? [];
  // Saved after Ada has ticked her box, so her draft was begun from the older permissions.
  await saveEveryonePermissions(ben, orgId, others);
  await press("Save");
  await isClosed();
  const saved = (await fetchCommunityRoles(ben, orgId)).everyone?.permissions;
  expect(saved?.toSorted()).toEqual([...others, "members.invite"].toSorted());
});

test("whoever gives everyone the right to see channels is asked before these open", async () => {
  const { everyone } = await fetchCommunityRoles(ben, orgId);
  const others = everyone?.permissions.filter((key) => key !== "channels.view") ?? [];
  // Taken away before the page opens, so that ticking it is a new grant. The question is about
  // channels that open through this save, not about a power everyone had already.
  await saveEveryonePermissions(ben, orgId, others);
  await openPage();
  await userEvent.click(screen.getByText("Default permissions"));
  await userEvent.click(screen.getByRole("checkbox", { name: "Grant: See channels" }));
  await press("Save");
  await screen.findByRole("dialog", { name: "Open the channels to everyone?" });
  // While the question stands, nothing may have reached the service, or the channels would be open
  // before anybody agreed.
  expect((await fetchCommunityRoles(ben, orgId)).everyone?.permissions).not.toContain("channels.view");
  await press("Open them");
  await isClosed();
  expect((await fetchCommunityRoles(ben, orgId)).everyone?.permissions).toContain("channels.view");
});
