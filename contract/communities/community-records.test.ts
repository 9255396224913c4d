/*
 * Lays members over the smallest object that can be read as an Org, then checks which bad values
 * get a fallback, which lose their key and which make the whole reading fail.
 */
import * as v from "valibot";
import { describe, expect, it } from "vitest";
import { Org, OrgSafety } from "./community-records";

const org = { id: "o", name: "Lyrax", memberCount: 3, createdAt: 1 };

const readOrg = (members: object) => v.parse(Org, { ...org, ...members });

describe("a community", () => {
  it("is a private team that one is invited to, unless it says otherwise", () => {
    expect(readOrg({})).toMatchObject({ kind: "team", visibility: "private", joinPolicy: "invite" });
    expect(readOrg({ kind: "club" }).kind).toBe("unknown");
  });

  it.each([
    ["ABCD", "ABCD"],
    ["ABCDE", null],
    ["abc", null],
  ])("reads the tag %s as %s", (tag, expected) => {
    expect(readOrg({ tag }).tag).toBe(expected);
  });

  it("survives an invalid guide, but not an invalid rules channel", () => {
    // The task lacks its title, which fails the guide as a whole, and Org puts null in its place.
    expect(readOrg({ guide: { tasks: [{}] } }).guide).toBeNull();
    expect(readOrg({ guide: { colour: "red" } }).guide).toStrictEqual({
      colour: "red",
      welcome: null,
      tasks: [],
      resources: [],
    });
    // orNull, unlike lenient, doesn't catch the negative count, so the failure reaches the Org.
    expect(v.is(Org, { ...org, rulesChannel: { count: -1 } })).toBe(false);
  });

  it("leaves out what it can't use", () => {
    // Only inviteSlug keeps its null; a null for the others, or a lockedUntil of the wrong type,
    // removes the key.
    const read = readOrg({ onboardingRequired: null, links: null, lockedUntil: "soon", inviteSlug: null });
    expect(read).not.toHaveProperty("onboardingRequired");
    expect(read).not.toHaveProperty("links");
    expect(read).not.toHaveProperty("lockedUntil");
    expect(read.inviteSlug).toBeNull();
  });

  it("is protected against raids by default", () => {
    expect(v.parse(OrgSafety, {})).toMatchObject({ raidProtection: true, verificationLevel: "none" });
  });
});
