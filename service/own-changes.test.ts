/** Whatever people change by themselves, and others hear of, counts against one limit. */
import { expect, test } from "vitest";
import { tinyGif, tinyJpeg, tinyPng } from "../contract/pictures/testing/pictures";
import { newPerson, passTime } from "./testing/people";
import { serviceForFile } from "./testing/running";
import { ask, newCommunity, newRole, say } from "./testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben", "Cleo", "Dora");
const { orgId, members, channels } = community;
const { general = "" } = channels;
const [ben = ada, cleo = ada, dora = ada] = members;
const { conversation } = await ask(service, ada, "POST /v1/conversations/group", {
  name: "Three of us",
  memberIds: [ben.userId, cleo.userId],
});
const group = `/v1/conversations/${conversation.id}`;
const room = { name: "room", kind: "PUBLIC" };
const { channel } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, room);
await ask(service, ada, `PUT /v1/conversations/${channel.id}/members/${ben.userId}`, {});
// Dora is blocked in advance so that the road that unblocks her has a block to take away. Cleo
// isn't blocked yet, because another road does that.
await ask(service, ada, "POST /v1/blocks", { userId: dora.userId });
const painters = await newRole(service, community, "Painters", []);
const choice = await say(service, ada, general, "Pick your hobby");
const reactionRoles = [{ emoji: "🎨", roleId: painters.id }];
// Ties the emoji on this message to the role. The reaction below names the same message and emoji,
// so it is a choice of role and not a mere mark.
await ask(service, ada, `PUT /v1/orgs/${orgId}/channels/${general}/messages/${choice}/reaction-roles`, {
  reactionRoles,
});
const reaction = {
  conversationId: general,
  messageId: "reaction",
  cls: "control",
  sentAt: 0,
  payload: { type: "reaction", target: choice, emoji: "🎨", add: true },
};
const profile = { aboutMe: null, pronouns: null, theme: null };

/**
 * Sends one change as Ada and sums up the answer in one string: "done", or the status and message
 * of the error, as in "429 Too many attempts. Wait a little." The body of the answer is read as
 * JSON in any case, so a road that answers with nothing would fail here.
 */
async function tried(route: string, body: object | Uint8Array | null): Promise<string> {
  const [method, path] = route.split(" ");
  const isPicture = body instanceof Uint8Array;
  const headers = { authorization: `Bearer ${ada.token}`, "content-type": "application/json" };
  // Pictures go out as bytes and objects as JSON; null stays null, which sends no body at all.
  const sent = isPicture ? new Uint8Array(body) : body && JSON.stringify(body);
  const answer = await fetch(service.origin + path, { method, headers, body: sent });
  const { error } = await answer.json();
  return error ? `${answer.status} ${error.message}` : "done";
}

/**
 * Gone through twice from top to bottom, first refused and then accepted, so a refused attempt
 * must leave no trace: the profile with baseRev 0, for one, would be stale if the first attempt
 * had been saved. Order counts as well, since each picture is set before it is deleted.
 */
const ROADS: readonly [route: string, body: object | Uint8Array | null][] = [
  ["PATCH /v1/users/me", { statusText: "Repotting" }],
  ["PUT /v1/users/me/presence", { mode: "idle" }],
  ["PUT /v1/users/me/privacy", { bio: "nobody" }],
  ["PATCH /v2/users/me/profile-customization", { baseStyleRevision: "1", slots: {} }],
  ["PUT /v1/users/me/profile-style", { nameFont: "pixel" }],
  ["PUT /v1/users/me/photo", tinyPng(64)],
  ["DELETE /v1/users/me/photo", null],
  ["PUT /v1/users/me/avatar-media", tinyGif(64)],
  ["DELETE /v1/users/me/avatar-media", null],
  ["PUT /v1/users/me/profile-banner", tinyJpeg(64)],
  ["DELETE /v1/users/me/profile-banner", null],
  [`PUT /v1/orgs/${orgId}/members/${ada.userId}/profile`, { baseRev: 0, profile }],
  [`PUT /v1/orgs/${orgId}/members/${ada.userId}/nickname`, { nickname: "Countess" }],
  ["POST /v1/blocks", { userId: cleo.userId }],
  [`DELETE /v1/blocks/${dora.userId}`, null],
  [`PATCH ${group}`, { name: "Two of us" }],
  [`PUT ${group}/photo`, tinyPng(64)],
  [`DELETE ${group}/photo`, null],
  [`DELETE ${group}/members/${cleo.userId}`, null],
  [`DELETE /v1/conversations/${channel.id}/members/${ben.userId}`, null],
  ["POST /v2/messages", reaction],
];

test("quick changes pass, and past the limit all roads are closed for a while", async () => {
  // The preparations above are changes by Ada, too. A minute goes by first so that they don't use
  // up part of the sixty that follow.
  await service.pass(60_000);
  for (let count = 0; count < 60; count++) {
    expect(await tried("PATCH /v1/users/me", { statusText: `Status ${count}` })).toBe("done");
  }
  for (const [route, body] of ROADS) {
    // The route stands on both sides so that a failure tells which road it was.
    expect([route, await tried(route, body)]).toEqual([route, "429 Too many attempts. Wait a little."]);
  }
  await passTime(service, 60_000, ada);
  // There are 21 roads, well below the 60 that just passed, so this round fits within one minute's
  // allowance.
  for (const [route, body] of ROADS) expect([route, await tried(route, body)]).toEqual([route, "done"]);
});
