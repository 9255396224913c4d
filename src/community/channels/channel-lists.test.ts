import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeEngine } from "../../testing/engine";
import { makeConversation, makeOrg } from "../../testing/records";
import { serverWith } from "../testing/server";
import { COMMUNITY_CHANNELS, loadCommunityChannels, reloadCommunityChannels } from "./channel-lists";

const channel = (id: string) => makeConversation(id, { type: "CHANNEL", orgId: "o1" });

it("keeps the last list through a failure, follows changes, and forgets a community that was left", async () => {
  const answers = [[channel("a")], new ApiError(503, "down", "Down"), [channel("a"), channel("b")]];
  const engine = await makeEngine({
    state: { server: serverWith("community-channels"), orgs: [makeOrg("o1"), makeOrg("o2")] },
    areas: [COMMUNITY_CHANNELS],
    answers: {
      "GET /v1/orgs/o1/categories": { categories: [] },
      "GET /v1/orgs/o1/channels": () => {
        const answer = answers.shift();
        return answer instanceof ApiError ? answer : { channels: answer };
      },
    },
  });
  const listed = () => engine.state.get().communities.o1?.channels.map(({ id }) => id);
  await Promise.all([loadCommunityChannels(engine, "o1"), loadCommunityChannels(engine, "o1")]);
  await reloadCommunityChannels(engine, "o1");
  expect(listed()).toEqual(["a"]);
  await engine.receive({ t: "org.updated" });
  await vi.waitFor(() => expect(listed()).toEqual(["a", "b"]));
  // Two requests for each of three loads, and none for the community that nobody has looked into.
  expect(engine.requests).toHaveLength(6);

  engine.state.update((state) => ({ ...state, orgs: [makeOrg("o2")] }));
  await engine.receive({ t: "org.deleted", orgId: "o1" });
  expect(listed()).toBeUndefined();
});
