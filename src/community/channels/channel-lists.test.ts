/*
 * Follows one community's channel list through a load, a failed reload, a change and the deletion
 * of the community, on a faked engine without any component. The lists are read from the engine's
 * state, and the requests are counted at the end to show that followers share their loads.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { PLACES } from "../../application/engine/connection/places";
import { makeEngine } from "../../testing/engine";
import { makeConversation, makeOrg } from "../../testing/records";
import { serverWith } from "../testing/server";
import { channelLists, reloadCommunityChannels } from "./channel-lists";

const channel = (id: string) => makeConversation(id, { type: "CHANNEL", orgId: "o1", joined: true });

it("keeps the last list through a failure, follows changes, and forgets a community that was left", async () => {
  // One for each load of the channels, in order.
  const answers = [[channel("a")], new ApiError(503, "down", "Down"), [channel("a"), channel("b")]];
  const orgs = [makeOrg("o1"), makeOrg("o2")];
  const engine = await makeEngine({
    state: { server: serverWith("community-channels"), orgs },
    areas: [PLACES],
    answers: {
      "GET /v1/orgs": () => ({ orgs }),
      "GET /v1/orgs/o1/categories": { categories: [] },
      "GET /v1/orgs/o1/channels": () => {
        const answer = answers.shift();
        return answer instanceof ApiError ? answer : { channels: answer };
      },
    },
  });
  const listed = () => engine.state.get().communities.o1?.channels.map(({ id }) => id);
  // Following returns the function that ends it, which is run when the test is over.
  const look = () => onTestFinished(channelLists(engine).follow("o1", () => {}));
  look();
  look();
  await vi.waitFor(() => expect(listed()).toEqual(["a"]));
  // Takes the 503 and must not throw.
  await reloadCommunityChannels(engine, "o1");
  expect(listed()).toEqual(["a"]);
  await engine.receive({ t: "org.updated" });
  await vi.waitFor(() => expect(listed()).toEqual(["a", "b"]));
  // What is listed can be opened.
  expect(Object.keys(engine.state.get().conversations)).toEqual(["a", "b"]);
  // Two requests for each of three loads, and none for the community that nobody looks into.
  const routes = engine.requests.map(({ route }) => route);
  // The conversations follow at some moment of the next minute.
  const others = ["GET /v1/orgs", "GET /v1/conversations"];
  // Had the second follower of o1 loaded for itself, there would be more.
  expect(routes.filter((route) => !others.includes(route))).toHaveLength(6);

  // The entry itself goes, and isn't just emptied, so there is no list left to read.
  await engine.receive({ t: "org.deleted", orgId: "o1", reason: null });
  expect(listed()).toBeUndefined();
});
