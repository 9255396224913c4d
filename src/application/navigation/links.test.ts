import { describe, expect, it } from "vitest";
import { findInviteCode, ownLinkPath, parseInviteCode, parseMessageLink, parseTemplateCode } from "./links";

const HOST = "https://vantro.example";

describe("an invitation", () => {
  it.each([
    ["abcd-efgh-jkmn", "ABCD-EFGH-JKMN"],
    [" ABCDEFGHJKMN ", "ABCD-EFGH-JKMN"],
    ["abcd efgh jkmn", null],
    ["ABCDEFGHJKMNPQRSTUVWXYZ2", null],
    ["our-community", null],
    [`${HOST}/invite/ABCD-EFGH-JKMN`, "ABCD-EFGH-JKMN"],
    ["Come in! vantro://invite/abcd-efgh-jkmn", "ABCD-EFGH-JKMN"],
    ["tovak://invite/ABCDEFGHJKMN", "ABCD-EFGH-JKMN"],
    [`${HOST}/invite/makers-hub/`, "makers-hub"],
    // As long as a code, but names.
    [`${HOST}/invite/our-community`, "our-community"],
    [`${HOST}/invite/grandmasters`, "grandmasters"],
    [`${HOST}/invite/UP`, null],
    ["https://elsewhere.example/invite/ABCD-EFGH-JKMN", null],
  ])("of %s is %s", (text, expected) => {
    expect(parseInviteCode(text)).toBe(expected);
  });

  it("is found in a message that holds one code, however often", () => {
    expect(findInviteCode("Join with abcd-efgh-jkmn, I mean ABCD-EFGH-JKMN!")).toBe("ABCD-EFGH-JKMN");
    expect(findInviteCode("Either ABCD-EFGH-JKMN or ABCD-EFGH-JKMP")).toBeNull();
    expect(findInviteCode("See https://elsewhere.example/ABCD-EFGH-JKMN")).toBeNull();
  });
});

it.each([
  [`${HOST}/home`, "/home"],
  [`${location.origin}/home`, "/home"],
  ["http://vantro.example/home", null],
  ["https://vantro.example.evil.example/home", null],
  ["home", null],
])("%s leads to the own path %s", (link, expected) => {
  expect(ownLinkPath(link)).toBe(expected);
});

it.each([
  ["vantro://m/c_1/m-1/", { conversationId: "c_1", messageId: "m-1" }],
  [`${HOST}/m/c1/m1`, { conversationId: "c1", messageId: "m1" }],
  [`${HOST}/m/c1/m1?x=1`, null],
  [`${HOST}/m/c1/m1#x`, null],
  ["https://elsewhere.example/m/c1/m1", null],
])("%s is a link to the message %o", (link, expected) => {
  expect(parseMessageLink(link)).toEqual(expected);
});

it.each([
  ["abcdef12", "ABCDEF12"],
  [`${HOST}/template/abcdef12/`, "ABCDEF12"],
  ["abcde", null],
  ["A".repeat(33), null],
  ["https://elsewhere.example/template/abcdef12", null],
])("%s is the template %s", (text, expected) => {
  expect(parseTemplateCode(text)).toBe(expected);
});
