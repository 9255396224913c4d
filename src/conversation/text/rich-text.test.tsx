import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { byId, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { RichText } from "./rich-text";

const names = { mentionNames: new Set(["anna", "me"]), myUsername: "Me" };
const customEmoji = ["lemon", "leaf"].map((name) => ({
  id: `emj_${name}`,
  orgId: "o1",
  name,
  sha256: "0".repeat(64),
  animated: false,
}));

test("a mention opens the person's card, and the user's own stands out", async () => {
  const opened = vi.fn();
  window.addEventListener("vantro:open-profile", (event) => {
    if (event instanceof CustomEvent) opened(event.detail.userId, event.detail.orgId);
  });
  const state = { users: byId(makeUser("u1", { username: "Anna" })) };
  await renderSignedIn(<RichText text="@anna, @me" orgId="o1" {...names} />, { state });
  fireEvent.click(screen.getByText("@anna"));
  fireEvent.click(screen.getByText("@me"));
  expect(opened.mock.calls).toEqual([
    ["u1", "o1"],
    ["me", "o1"],
  ]);
  expect(screen.getByText("@anna").classList.contains("me")).toBe(false);
  expect(screen.getByText("@me").classList.contains("me")).toBe(true);
});

test("emoji, addresses and mentions stand among the words in their places", async () => {
  const text = "Hi @anna :leaf:@me :other: https://a.example/b :lemon:";
  await renderSignedIn(<RichText text={text} customEmoji={customEmoji} {...names} />);
  expect(document.body.textContent).toBe(text);
  expect(screen.getByRole("link").getAttribute("href")).toBe("https://a.example/b");
  expect(screen.getAllByRole("button")).toHaveLength(2);
});
