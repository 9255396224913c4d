import { fireEvent, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { makeEngine } from "../../../testing/engine";
import { makeMessage } from "../../../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { SearchPanel } from "./search-panel";

test("it asks once the typing pauses, and not for a single letter", async () => {
  const conversation = makeConversation("c1");
  const engine = await makeEngine({
    state: { conversations: byId(conversation), users: knownUsers(makeUser("anna")) },
    answers: { "GET /v2/messages/search": { messages: [] } },
  });
  await engine.store.putMessages([
    makeMessage("m1", 1, { text: "The lemons are in the van" }),
    makeMessage("m2", 2, { text: "https://example.org has lemons" }),
  ]);
  await renderSignedIn(<SearchPanel conversation={conversation} section="dms" onClose={() => {}} />, engine);
  const field = screen.getByRole("searchbox");
  const asked = () =>
    engine.requests.map(({ route }) => new URL(route.slice(4), "https://x").searchParams.get("q"));
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  type("l");
  screen.getByText(/Searches every message/);
  for (const value of ["le", "lem", "lemons"]) type(value);
  await screen.findByRole("list", { name: "2 results" });
  expect(asked()).toEqual(["lemons"]);
  expect(screen.getAllByText("lemons", { selector: "mark" })).toHaveLength(2);

  await userEvent.click(screen.getByRole("button", { name: "Links" }));
  expect(field).toHaveProperty("value", "lemons has:link ");
  expect(document.activeElement).toBe(field);
  await screen.findByRole("list", { name: "1 results" });
  type("");
  type("has:file");
  await waitFor(() => screen.getByText("No messages here match these filters."));
  expect(asked()).toEqual(["lemons", "lemons"]);
});
