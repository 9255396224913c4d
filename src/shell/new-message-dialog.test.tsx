import { screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import type { ServerInfo } from "../../contract/server-info";
import { makeUser } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import NewMessageDialog from "./new-message-dialog";

const user = makeUser("ada");

async function searchFor(query: string, federation: false | { domain: string } = false) {
  const engine = await renderSignedIn(<NewMessageDialog onClose={() => {}} />, {
    state: { server: { federation, features: [] as string[] } as ServerInfo },
    answers: {
      "GET /v1/users/search": { users: [user] },
      "GET /v1/users/by-phone": { user },
      "GET /v1/federation/resolve": { user },
    },
  });
  await userEvent.type(screen.getByRole("combobox"), query);
  return engine.requests;
}

test.each([
  ["ada", "GET /v1/users/search?q=ada"],
  ["12345", "GET /v1/users/search?q=12345"],
  ["+44 (20) 7946-0000", "GET /v1/users/by-phone?phone=%2B442079460000"],
  ["Ada:There.Example", "GET /v1/federation/resolve?address=%40ada%3Athere.example"],
])("a typed %s asks once, for what it is", async (query, route) => {
  const requests = await searchFor(query, { domain: "here.example" });
  expect(await screen.findByRole("option", { name: /Ada/ })).toBeDefined();
  expect(requests.map((request) => request.route)).toEqual([route]);
});

test("an address of another server is asked for only where servers are connected", async () => {
  const requests = await searchFor("ada:there.example");
  await screen.findByText(/doesn't connect to other servers/);
  expect(requests).toEqual([]);
});

test("a number without its country code says what is missing", async () => {
  const requests = await searchFor("020 7946 0000");
  expect((await screen.findByRole("alert")).textContent).toContain("start with +");
  expect(requests).toEqual([]);
});
