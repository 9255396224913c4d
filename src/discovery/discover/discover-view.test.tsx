/*
 * Tests the discover view through its buttons and fields, against prepared answers. The first test
 * holds each list request open in a map, so that it can answer them out of order and see which
 * list they reach. The second walks through an application that is left, refused and sent again,
 * and compares the bodies that were sent.
 */
import { act, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { serverWith } from "../../community/testing/server";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import DiscoverView from "./discover-view";

const community = (name: string, more = {}) => ({ id: name, name, joinPolicy: "invite", ...more });
const names = () => screen.queryAllByRole("strong").map((name) => name.textContent);
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const state = { server: serverWith("discovery-listing"), synced: true };

test("each answer lands in the list that it was asked for, and a community that comes twice shows once", async () => {
  // Keyed by the query string, so the first page without words or tag stands under the empty
  // string.
  const asked = new Map<string, (page: object) => void>();
  const answer = (query: string, nextCursor: number | null, ...communities: object[]) =>
    act(async () => asked.get(query)?.({ communities, nextCursor }));
  await renderSignedIn(<DiscoverView />, {
    state,
    answers: {
      "GET /v1/discover": ({ route }: { route: string }) =>
        new Promise((resolve) => asked.set(route.replace("GET /v1/discover", ""), resolve)),
    },
  });
  await answer("", 24, community("Bikes", { tags: ["out doors"] }), community("Books"));
  await press("Show more");
  // The tag is chosen while the request for cursor 24 is still open, so two lists now have an
  // answer outstanding.
  await press("Show communities tagged out doors");
  await answer("?tag=out+doors", 48, community("Bikes"));
  // This late page belongs to the list without a tag. Trains must not appear among the tagged
  // communities.
  await answer("?cursor=24", null, community("Trains"));
  expect(names()).toEqual(["Bikes"]);

  await userEvent.type(screen.getByRole("searchbox"), " bikes ");
  await vi.waitFor(() => expect(asked.has("?q=bikes&tag=out+doors")).toBe(true));
  // Six keys and one search: the pause holds back the words in between, and the spaces around them
  // are trimmed.
  expect([...asked.keys()].filter((query) => query.includes("q="))).toHaveLength(1);
  await answer("?q=bikes&tag=out+doors", 24, community("Bikes"));
  await press("Show more");
  // Bikes was on the first page already. Its second coming is dropped, and Tandems follows it.
  await answer("?q=bikes&tag=out+doors&cursor=24", null, community("Bikes"), community("Tandems"));
  expect(names()).toEqual(["Bikes", "Tandems"]);
});

test("what was written in an application stays when it's left by mistake and when it couldn't be sent", async () => {
  // The first sending takes this error out of the array. The second finds the array empty and gets
  // an application as its answer.
  const refusals = [new ApiError(503, "down", "The server had a problem.")];
  const preview = {
    community: makeOrg("Soup", { name: "Soup", joinQuestions: ["What do you cook?"] }),
    channels: [],
    joined: false,
  };
  const engine = await renderSignedIn(<DiscoverView />, {
    state,
    answers: {
      "GET /v1/discover": { communities: [community("Soup", { applications: true })] },
      "GET /v1/communities/Soup/preview": preview,
      "POST /v1/communities/Soup/apply": () => refusals.shift() ?? { application: {} },
      "POST /v1/discover/Soup/click": new ApiError(500, "down", "Down"),
    },
  });
  await userEvent.click(await screen.findByRole("button", { name: "View Soup" }));
  await userEvent.click(await screen.findByRole("button", { name: "Apply to join" }));
  await press("Send application");
  expect(screen.getByRole("alert").textContent).toContain("Answer every question.");
  await userEvent.type(screen.getByLabelText("What do you cook?"), "Lentils");
  // Escape asks before it drops what was written, and "Keep editing" goes back to it.
  await userEvent.keyboard("{Escape}");
  await press("Keep editing");
  await press("Send application");
  expect((await screen.findByRole("alert")).textContent).toContain("The server had a problem.");
  // After the refusal the form has to be opened again, yet nothing is typed before the next
  // sending.
  await press("Apply to join");
  await press("Send application");
  const sent = engine.requests.filter(({ route }) => route.endsWith("/apply")).map(({ body }) => body);
  // Two requests for three presses: the one with an empty answer never reached the server.
  expect(sent).toEqual([{ answers: ["Lentils"] }, { answers: ["Lentils"] }]);
});
