import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { makeUser } from "../../testing/records";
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
