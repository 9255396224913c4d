import { act, fireEvent, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { RichContent } from "../../application/messages/rich-content";
import { renderSignedIn } from "../../testing/signed-in";
import { RichPostContent } from "./rich-post";

const show = (rich: RichContent) => renderSignedIn(<RichPostContent rich={rich} />);

const MINUTE = 60_000;
const giveaway = { id: "g1", winners: 2, ended: false, winnerIds: [] };

test("a box takes its colour, and its title asks before it leads away", async () => {
  await show({
    embeds: [
      { title: "**News** https://bank.example", url: "https://evil.example", color: 255, footer: "*plain*" },
      { description: "# Today\n[more](https://example.com)" },
    ],
  });
  const box = screen.getByRole("group", { name: "**News** https://bank.example" });
  expect(box.style.getPropertyValue("--edge")).toBe("#0000ff");
  expect(box.textContent).toContain("*plain*");
  // A link inside a link would open both.
  const link = screen.getByRole("link", { name: "News https://bank.example" });
  expect(fireEvent.click(link)).toBe(false);
  expect(screen.getByRole("alert").textContent).toContain("It goes to evil.example.");
  expect(screen.getByRole("group", { name: "Box" }).style.getPropertyValue("--edge")).toBe("");
});

test("a picture that can't be loaded becomes a link to it", async () => {
  await show({ embeds: [{ image: "https://www.example.com/a.png" }] });
  fireEvent.error(screen.getByRole("presentation", { hidden: true }));
  expect(screen.getByRole("link").textContent).toBe(" Picture · example.com");
});

test("a button leads away, or shows what can't be done here", async () => {
  const button = { kind: "action", action: "open_ticket", panelId: null, label: "Help" } as const;
  await show({ buttons: [button, { kind: "link", url: "https://example.com", emoji: "📖" }] });
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Help" }).disabled).toBe(true);
  expect(screen.getByRole("link", { name: "📖" }).getAttribute("href")).toBe("https://example.com");
});

test("a giveaway counts down to its end, by the second in its last hour", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  await show({ giveaway: { ...giveaway, endsAt: 60 * MINUTE + 30_000 } });
  const line = () => document.querySelector(".rich-post-giveaway")?.textContent;
  const pass = (time: number) => act(() => vi.advanceTimersByTime(time));
  expect(line()).toBe("Ends in 1h 0m · 2 winners · react 🎉 to enter");
  pass(59_999);
  expect(line()).toContain("1h 0m");
  pass(1);
  expect(line()).toContain("59m 30s");
  pass(1000);
  expect(line()).toContain("59m 29s");
  vi.setSystemTime(61 * MINUTE);
  pass(1000);
  expect(line()).toContain("any moment");
  expect(vi.getTimerCount()).toBe(0);
});

test("winners are named as soon as they are known", async () => {
  const answers = { "GET /v1/users/*": { user: null } };
  await renderSignedIn(
    <RichPostContent
      rich={{ giveaway: { ...giveaway, ended: true, endsAt: 1e300, winnerIds: ["me", "u1"] } }}
    />,
    { answers },
  );
  expect(document.body.textContent).toContain("Ended · Winners: Me, someone");
});
