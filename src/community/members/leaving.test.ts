import { randomUUID } from "node:crypto";
import { expect, test, vi } from "vitest";
import { servePage } from "../../application/account/testing/served-page";
import { newRequestId } from "../../application/api/request-id";
import { PLACES, refreshCommunities } from "../../application/engine/connection/places";
import { refreshAll } from "../../application/engine/connection/refresh";
import type { Engine } from "../../application/engine/engine";
import { navigateTo } from "../../application/navigation/routes";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { type LivePerson, liveAccount } from "../../testing/two-people";
import { COMMUNITY_CHANNELS } from "../channels/channel-lists";
import { addMembersDirectly } from "../invitations/invitations-api";
import { banMember } from "../moderation/moderation-api";
import { createOrg } from "../org-api";
import { deleteCommunity, leaveCommunity } from "./leaving";
import { removeMember } from "./members-api";

const page = servePage();

const newcomer = (name: string) => liveAccount(page.service, `${name}${Math.random().toString(36).slice(2)}`);

type End = (ada: Engine, orgId: string, ben: LivePerson) => Promise<unknown>;

test.each<[string, string[], End]>([
  ["is removed", ["You were removed from Pots."], (ada, id, ben) => removeMember(ada, id, ben.userId)],
  ["is banned", ["You were banned from Pots."], (ada, id, ben) => banMember(ada, id, ben.userId, "")],
  ["loses it for good", ["Pots was deleted."], (ada, id) => deleteCommunity(ada, id, "Pots", newRequestId())],
  [
    "leaves by another device",
    [],
    async (_, id, ben) => leaveCommunity((await ben.secondDevice()).engine, id),
  ],
])("who %s while reading there is told so, and stands somewhere else", async (_, told, end) => {
  const ada = await newcomer("Ada");
  const ben = await newcomer("Ben");
  const pots = { name: "Pots", description: "", kind: "community" } as const;
  const { id } = await createOrg(ada.engine, pots, randomUUID());
  await addMembersDirectly(ada.engine, id, [ben.userId]);
  await refreshAll(ben.engine);
  const [channel] = Object.values(ben.engine.state.get().conversations);
  navigateTo({ section: "home", conversationId: channel?.id });
  await end(ada.engine, id, ben);
  await vi.waitFor(() => expect(ben.engine.state.get().orgs).toEqual([]));
  expect(location.pathname).toBe("/home");
  expect(ben.engine.state.get().notices.map(({ text }) => text)).toEqual(told);
});

test("who hears of it late is told, too", async () => {
  const engine = await makeEngine({
    areas: [PLACES, COMMUNITY_CHANNELS],
    state: {
      orgs: [makeOrg("o1", { name: "Pots" })],
      conversations: byId(makeConversation("c1", { type: "CHANNEL", orgId: "o1" })),
    },
    answers: { "GET /v1/orgs": { orgs: [] } },
  });
  navigateTo({ section: "home", conversationId: "c1" });
  await refreshCommunities(engine);
  expect(engine.state.get().notices.map(({ text }) => text)).toEqual(["You aren't in Pots any more."]);
  expect(location.pathname).toBe("/home");
});
