/*
 * Runs signed-in engines against one served page and checks what each of them ends up knowing
 * about a community. The first test lets one person change channels, roles and overwrites while
 * the other's state has to follow without being asked, up to leaving the community. The second
 * repeats requests under the same request id and counts what came of them. Changes made by
 * somebody else arrive in their own time, so those expectations wait, while negative ones follow a
 * positive one that proves the list is there.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { servePage } from "../application/account/testing/served-page";
import { newRequestId } from "../application/api/request-id";
import { refreshAll } from "../application/engine/connection/refresh";
import type { Engine } from "../application/engine/engine";
import { navigateTo, parseRoute } from "../application/navigation/routes";
import { liveAccount } from "../testing/two-people";
import { channelLists } from "./channels/channel-lists";
import { createCategory, createCommunityChannel, deleteChannel } from "./channels/channels-api";
import { createGroup } from "./channels/groups-api";
import { acceptInvite, createStandardInvite, previewInvite } from "./invitations/invitations-api";
import { leaveCommunity } from "./members/leaving";
import { createOrg, fetchOrgDetail } from "./org-api";
import { channelViewOverrideFor, everyoneViewOverride } from "./permissions/overwrites";
import { saveOverwrite } from "./permissions/overwrites-api";
import { addRoleMember, createRole } from "./roles/roles-api";

const page = servePage();

const club = { name: "Windowsill Club", description: "", kind: "community", template: "friends" } as const;
const text = { topic: "", kind: "PUBLIC", voice: false } as const;

/**
 * Names in the community's channel list. It is empty as long as that list isn't in the state, so a
 * missing name proves something only after another name has been seen.
 */
const listed = ({ state }: Engine, orgId: string) =>
  state.get().communities[orgId]?.channels.map(({ name }) => name) ?? [];
/**
 * Names of the conversations held for the community, which the state keeps apart from the channel
 * list above.
 */
const joined = ({ state }: Engine, orgId: string) =>
  Object.values(state.get().conversations)
    .filter((conversation) => conversation.orgId === orgId)
    .map(({ name }) => name);

test("who comes by an invitation sees the channels that are for them, also as that changes", async () => {
  const { engine: ada } = await liveAccount(page.service, "Ada");
  const { engine: ben, userId } = await liveAccount(page.service, "Ben");
  const { id } = await createOrg(ada, club, newRequestId());
  const make = (name: string, kind: "PUBLIC" | "PRIVATE") =>
    createCommunityChannel(ada, id, { ...text, name, kind }, newRequestId());
  await make("secrets", "PRIVATE");
  const shed = await make("potting-shed", "PUBLIC");
  const fields = { description: null, color: null, denies: [] };
  const gardeners = await createRole(ada, id, { ...fields, name: "Gardeners", permissions: [] });
  const target = { type: "channel", id: shed.id } as const;
  // The two overwrites work together: the channel was made public, yet it stays hidden from a
  // member without the role and shows for one who has it. Ben is first the one and then the other.
  await saveOverwrite(ada, id, target, everyoneViewOverride([], true));
  await saveOverwrite(ada, id, target, channelViewOverrideFor([], gardeners.id, true));

  const code = await createStandardInvite(ada, id);
  // The preview must come before the invitation is accepted, as it expects somebody who isn't a
  // member yet.
  expect(await previewInvite(ben, code)).toMatchObject({ org: { name: club.name }, alreadyMember: false });
  await acceptInvite(ben, code);
  // As a page does that shows the community.
  onTestFinished(channelLists(ben).follow(id, () => {}));
  // Waiting for the general channel first gives the next two checks their meaning: on a list that
  // hasn't arrived, they would pass without showing anything.
  await vi.waitFor(() => expect(listed(ben, id)).toContain("general"));
  expect(listed(ben, id)).not.toContain("secrets");
  expect(listed(ben, id)).not.toContain("potting-shed");
  expect((await fetchOrgDetail(ben, id)).permissions).toMatchObject({ isOwner: false, canManageOrg: false });

  // Only the role changes here, not the channel or its overwrites, and Ben's list has to pick that
  // up by itself.
  await addRoleMember(ada, gardeners.id, userId);
  await vi.waitFor(() => expect(listed(ben, id)).toContain("potting-shed"));
  await deleteChannel(ada, id, shed.id, "#potting-shed");
  await vi.waitFor(() => expect(listed(ben, id)).not.toContain("potting-shed"));
  expect(joined(ben, id)).not.toContain("potting-shed");

  // Whoever leaves is never at a channel that isn't theirs any more.
  const [open] = Object.values(ben.state.get().conversations);
  // Ben stands at one of the conversations he still has when he leaves, so leaving has to take him
  // elsewhere.
  navigateTo({ section: "home", conversationId: open?.id });
  const lost: string[] = [];
  // Looks at every change of the state, not just at the end. If the conversation went from the
  // state before the route moved on, its id would be caught here even though the final path is
  // right.
  ben.state.subscribe(() => {
    const { conversationId } = parseRoute(location.pathname);
    if (conversationId && !ben.state.get().conversations[conversationId]) lost.push(conversationId);
  });
  await leaveCommunity(ben, id);
  expect([ben.state.get().orgs, location.pathname, lost]).toEqual([[], "/home", []]);
});

test("what is asked again after a lost answer happens once", async () => {
  const { engine } = await liveAccount(page.service, "Cleo");
  const requestId = newRequestId();
  // The first attempt loses its connection, so the client can't tell whether the community was
  // made. Asking again with the same request id must lead to a single community.
  page.service.trouble({ kind: "cut", method: "POST", path: "/v1/orgs" });
  await expect(createOrg(engine, club, requestId)).rejects.toMatchObject({ isUnreachable: true });
  const { id } = await createOrg(engine, club, requestId);
  expect(engine.state.get().orgs.map((org) => org.id)).toEqual([id]);

  const { userId } = await liveAccount(page.service, "Cato");
  const another = newRequestId();
  // Both rounds use one request id, and the category and the group share it as well. So a repeat
  // must not make a second one, and the one kind must not be taken for a repeat of the other.
  for (const _ of ["first", "its answer was lost"]) {
    await createCategory(engine, id, "Beds", another);
    await createGroup(engine, "Cress", [userId], another);
  }
  const { categories } = await fetchOrgDetail(engine, id);
  expect(categories.filter(({ name }) => name === "Beds")).toHaveLength(1);
  // Conversations are fetched anew before counting, so a second group at the service would show up
  // here.
  await refreshAll(engine);
  const groups = Object.values(engine.state.get().conversations).filter(({ type }) => type === "GROUP");
  expect(groups).toHaveLength(1);

  // The id is read before the first deletion. The second one therefore names a channel that is
  // already gone, and must still succeed.
  const general = Object.values(engine.state.get().conversations).find(({ name }) => name === "general");
  await deleteChannel(engine, id, general?.id ?? "", "general");
  await deleteChannel(engine, id, general?.id ?? "", "general");
  expect(joined(engine, id)).not.toContain("general");
});
