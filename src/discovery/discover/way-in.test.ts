/*
 * Checks which way `wayInto` picks, above all when several would apply at once.
 */
import { expect, test } from "vitest";
import type { CommunityPreview } from "../../../contract/communities/discovery-records";
import { makeOrg } from "../../testing/records";
import { wayInto } from "./way-in";

const NOW = 1000;
const open = { joinPolicy: "open" } as const;
const waiting = { application: { id: "a", status: "pending", createdAt: 1 } } as const;

// Each row holds the expected way, then what differs in the community and in the preview. A pause
// until 1001 wins over a pending application at 1000, while one until 999 has ended. An empty list
// of questions still means applying, since an empty array is truthy.
test.each<[string, Partial<CommunityPreview["community"]>, Partial<CommunityPreview>]>([
  ["banned", open, { banned: true, joined: true }],
  ["open", { ...open, invitesPausedUntil: NOW + 1 }, { joined: true }],
  ["paused", { ...open, invitesPausedUntil: NOW + 1 }, waiting],
  ["join", { ...open, invitesPausedUntil: NOW - 1 }, {}],
  ["waiting", { joinQuestions: [] }, waiting],
  ["apply", { ...open, joinQuestions: [] }, {}],
  ["apply", { joinQuestions: ["Why?"] }, { application: { id: "a", status: "denied", createdAt: 1 } }],
  ["invitation", {}, {}],
])("%s: %j %j", (way, community, preview) => {
  const shown = { community: { ...makeOrg("o1"), ...community }, channels: [], application: null };
  expect(wayInto({ ...shown, joined: false, banned: false, ...preview }, NOW)).toBe(way);
});
