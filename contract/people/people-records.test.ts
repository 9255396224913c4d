import * as v from "valibot";
import { describe, expect, it } from "vitest";
import { UserProfile, UserSummary } from "./people-records";

const ada = { id: "u1", username: "ada", displayName: "Ada" };
const profile = { ...ada, identityKey: "key", fingerprint: "12 34" };
const collectible = {
  id: "glow-ring",
  name: "Glow ring",
  category: "avatar-frame",
  version: 1,
  recipe: { colors: ["#AABBCC", "#000000"], pattern: "solid" },
};

const readSummary = (members: object) => v.parse(UserSummary, { ...ada, ...members });
const readProfile = (members: object) => v.parse(UserProfile, { ...profile, ...members });

describe("a user summary", () => {
  it("needs little", () => {
    expect(readSummary({})).toMatchObject({ avatarColor: 0, presence: null, statusText: null });
    expect(v.is(UserSummary, { ...ada, avatarColor: null })).toBe(false);
  });

  it("survives a presence that this client doesn't know", () => {
    expect(readSummary({ presence: "away" }).presence).toBeNull();
  });

  it("marks bots only", () => {
    expect(readSummary({ bot: true }).bot).toBe(true);
    expect(readSummary({ bot: false })).not.toHaveProperty("bot");
    expect(v.is(UserSummary, { ...ada, bot: "yes" })).toBe(false);
  });

  it("reads a tag's colour in lower case, and any other value as none", () => {
    expect(readSummary({ tag: { orgId: "o", text: "LYRX", color: "#AbCdEf" } }).tag?.color).toBe("#abcdef");
    expect(readSummary({ tag: { orgId: "o", text: "LYRX", color: "red" } }).tag?.color).toBeNull();
    expect(readSummary({ tag: { orgId: "o", text: "TOO LONG!" } }).tag).toBeNull();
  });
});

describe("a profile's look", () => {
  const readStyle = (style: unknown) => readSummary({ profileStyle: style }).profileStyle;

  it("loses single members that are invalid", () => {
    const colours = { accent: "#ABCDEF", nameColors: ["#ABCDEF"], themeColors: ["#ABCDEF"] };
    expect(readStyle({ ...colours, nameFont: "comic", nameEffect: "glow" })).toMatchObject({
      accent: "#abcdef",
      nameColors: ["#ABCDEF"],
      themeColors: ["#abcdef"],
      nameFont: null,
      nameEffect: "glow",
    });
    expect(readStyle({ nameColors: [], themeColors: ["#000000", "#111111", "#222222"] })).toMatchObject({
      nameColors: null,
      themeColors: null,
    });
  });

  it("loses its collectibles when there are too many", () => {
    expect(readStyle({ collectibles: Array(8).fill(collectible) })?.collectibles).toHaveLength(8);
    const style = readStyle({ collectibles: Array(9).fill(collectible), effect: "stars" });
    expect(style).not.toHaveProperty("collectibles");
    expect(style?.effect).toBe("stars");
  });

  it("is lost whole when the worn tag's community is invalid", () => {
    expect(readStyle({ effect: "stars", tagOrgId: 5 })).toBeNull();
  });
});

describe("a profile", () => {
  const link = { label: "Site", url: "https://example.com" };
  const pin = { id: "early-bird", kind: "vantro", name: "Early bird" };
  const community = { id: "o", name: "Lyrax", photoRev: null, joinedAt: 1 };

  it("reads a list as a whole", () => {
    expect(readProfile({ links: Array(5).fill(link) }).links).toHaveLength(5);
    expect(readProfile({ links: Array(6).fill(link) }).links).toEqual([]);
    expect(readProfile({ links: [link, { ...link, url: "http://example.com" }] }).links).toEqual([]);
    expect(readProfile({ pins: [pin, { ...pin, name: "x".repeat(65) }] }).pins).toEqual([]);
  });

  it("reads an unknown kind of pin as a community's", () => {
    expect(readProfile({ pins: [{ ...pin, kind: "team" }] }).pins).toMatchObject([
      { kind: "community", animated: false },
    ]);
  });

  it("keeps only the badges it can draw", () => {
    expect(readProfile({ badges: ["bug-hunter", "artist", "bug-hunter"] }).badges).toEqual([
      "bug-hunter",
      "bug-hunter",
    ]);
  });

  it("fails with too many communities in common, and reads none as an empty list", () => {
    expect(readProfile({ mutualCommunities: null }).mutualCommunities).toEqual([]);
    expect(readProfile({ mutualCommunities: Array(200).fill(community) }).mutualCommunities).toHaveLength(
      200,
    );
    expect(v.is(UserProfile, { ...profile, mutualCommunities: Array(201).fill(community) })).toBe(false);
  });

  it("tells an unknown presence mode from none", () => {
    expect(readProfile({ presenceMode: "away" }).presenceMode).toBe("unknown");
    expect(readProfile({}).presenceMode).toBeNull();
  });
});
