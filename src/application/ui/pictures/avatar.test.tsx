import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { Avatar, avatarAccentColor, avatarInitials, nameToneClass, PresenceDot, stringHash } from "./avatar";

afterEach(cleanup);

test.each([
  ["  blue ", "BL"],
  ["blue sky team", "BT"],
  ["", "?"],
  ["x", "X"],
  ["🌱 garden club", "🌱C"],
  ["Ada Lovelace 🌷 ✨", "AL"],
  ["🌱 🌷", "🌱"],
])("the initials of '%s' are %s", (name, initials) => expect(avatarInitials(name)).toBe(initials));

test("every colour index has its colours", () => {
  expect([avatarAccentColor(-1), avatarAccentColor(9)]).toEqual(["#52666f", "#5363ae"]);
  expect([nameToneClass(-1), nameToneClass(9)]).toEqual(["name-tone-7", "name-tone-1"]);
});

test("the colour of an id stays the same on every device", () => {
  expect(["ab", "community-1", "🌱 garden", "polygenelubricants"].map(stringHash)).toEqual([
    3105, 885465267, 1464239463, 2147483648,
  ]);
});

test.each([
  [{ online: true, presence: "dnd" }, "Do not disturb"],
  [{ online: true, presence: "invisible" }, "Online"],
  [{ online: false, presence: "idle" }, "Offline"],
])("the dot for %o says %s", (presence, label) => {
  render(<PresenceDot {...presence} />);
  screen.getByRole("img", { name: label });
});

test("an avatar is a picture with a name, or nothing to assistive technology", () => {
  const { rerender } = render(<Avatar name="Ada Lovelace" colorIndex={0} photoUrl="blob:photo" />);
  expect(screen.getByRole("img", { name: "Ada Lovelace" }).dataset.initials).toBeUndefined();
  fireEvent.error(screen.getByAltText(""));
  expect(screen.getByRole("img", { name: "Ada Lovelace" }).dataset.initials).toBe("AL");
  rerender(<Avatar name="Ada Lovelace" colorIndex={0} online decorative />);
  expect(screen.queryByRole("img")).toBeNull();
  expect(document.querySelector(".avatar")?.matches('[aria-hidden="true"][data-initials="AL"]')).toBe(true);
});
