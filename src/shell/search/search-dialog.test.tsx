import { act, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { parseRoute } from "../../application/navigation/routes";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import SearchDialog from "./search-dialog";

const people = (from: number, count: number, next: string | null) => {
  const items = Array.from({ length: count }, (_, at) => makeUser(`ada${from + at}`));
  return { results: { people: { items, next } } };
};

test("an impatient second press brings no row twice", async () => {
  let answer = (_: unknown) => {};
  await renderSignedIn(<SearchDialog onClose={() => {}} />, {
    state: { server: { features: ["search"] } as never },
    answers: {
      "GET /v1/search": ({ route }: { route: string }) =>
        route.includes("cursor=") ? new Promise((done) => (answer = done)) : people(0, 20, "2"),
    },
  });
  await userEvent.click(screen.getByRole("tab", { name: "People" }));
  await userEvent.type(screen.getByRole("combobox"), "ada");
  const more = await screen.findByRole("button", { name: "Show more" });
  const answers: ((value: unknown) => void)[] = [];
  await userEvent.click(more);
  answers.push(answer);
  await userEvent.click(more);
  answers.push(answer);
  for (const give of answers) give(people(20, 1, null));
  await screen.findByRole("option", { name: /ada20/i });
  expect(screen.getAllByRole("option")).toHaveLength(21);
});

test("Enter opens what is there for these words at once, and waits for the service where nothing is", async () => {
  const asked = new Map<string, (answer: unknown) => void>();
  const answer = (words: string, id: string) => {
    const items = [makeConversation(id, { type: "CHANNEL", name: words, orgId: "o1", joined: true })];
    act(() => asked.get(words)?.({ results: { channels: { items, next: null } } }));
  };
  const lemons = makeConversation("own", { type: "CHANNEL", name: "lemons", orgId: "o1" });
  await renderSignedIn(<SearchDialog onClose={() => {}} />, {
    state: {
      server: { features: ["search"] } as never,
      conversations: byId(lemons),
      orgs: [makeOrg("o1", { name: "Lemon growers" })],
    },
    answers: {
      "GET /v1/search": ({ route }: { route: string }) =>
        new Promise((done) => asked.set(/q=(\w+)/.exec(route)?.[1] ?? "", done)),
    },
  });
  const user = userEvent.setup();
  const opened = () => parseRoute(window.location.pathname).conversationId;
  const shown = () => screen.queryAllByRole("option").map(({ textContent }) => textContent);
  const field = screen.getByRole("combobox");
  await user.type(field, "lemon");
  expect(shown()).toEqual([expect.stringContaining("#lemons"), expect.stringContaining("Lemon growers")]);

  await user.clear(field);
  await user.type(field, "pearz");
  await waitFor(() => expect(asked.has("pearz")).toBe(true));
  answer("pearz", "wrong");
  await waitFor(() => expect(shown()).toHaveLength(1));
  await user.type(field, "{Backspace}s{Enter}");
  expect(shown()).toEqual([]);
  await waitFor(() => expect(asked.has("pears")).toBe(true));
  expect(opened()).toBeNull();
  answer("pears", "right");
  await waitFor(() => expect(opened()).toBe("right"));
});

test("a message lists those of its files that are sought", async () => {
  const { store } = await renderSignedIn(<SearchDialog onClose={() => {}} />, {
    state: { conversations: byId(makeConversation("c1")) },
  });
  const attachments = ["lemons.pdf", "boat.png"].map((name) => ({ id: name, name })) as never;
  await store.putMessage(makeMessage("m", 1, { attachments }));
  await userEvent.click(screen.getByRole("tab", { name: "Files" }));
  const found = () => screen.queryAllByRole("option").map(({ textContent }) => textContent);
  await waitFor(() => expect(found()).toHaveLength(2));
  await userEvent.type(screen.getByRole("combobox"), "lemon");
  await waitFor(() => expect(found()).toEqual([expect.stringContaining("lemons.pdf")]));
});

test("what the other one has written in a direct message stands under their name alone", async () => {
  const anna = makeUser("anna");
  const { store } = await renderSignedIn(<SearchDialog onClose={() => {}} />, {
    state: {
      users: byId(anna),
      conversations: byId(makeConversation("dm", { type: "DM", members: [makeUser("me"), anna] })),
    },
  });
  const at = { conversationId: "dm", text: "lemons" };
  await store.putMessage(makeMessage("hers", 2, { ...at, senderUserId: "anna" }));
  await store.putMessage(makeMessage("mine", 1, { ...at, senderUserId: "me", outgoing: true }));
  await userEvent.type(screen.getByRole("combobox"), "lemons");
  const places = () =>
    screen.queryAllByRole("option").map((row) => row.querySelector("small")?.textContent?.split(" · ")[0]);
  await waitFor(() => expect(places()).toEqual(["Anna", "You in Anna"]));
});
