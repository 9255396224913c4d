import { describe, expect, it } from "vitest";
import { externalUrl, parseDeepLink } from "./links";

/**
 * Has one of each kind of character that a token may hold, filled up to the exact length of 43.
 * `SHORT` drops the first, and its 42 characters must fail.
 */
const TOKEN = "aZ09_-".padEnd(43, "x");
const SHORT = TOKEN.slice(1);

describe("externalUrl", () => {
  // The parser lowercases the host and drops 443 because it is the default port for https. That is
  // why this port passes a check that wants none.
  it.each([
    ["https://Example.com", "https://example.com/"],
    ["https://example.com:443/a?b=c#d", "https://example.com/a?b=c#d"],
  ])("lets %s out", (raw, url) => expect(externalUrl(raw)).toBe(url));

  // The line break has to be caught in the raw text, since the URL parser would strip it silently.
  // `localhost` fails for want of a dot in the host, and the long address has 20 + 4096
  // characters, over the limit of 4096.
  it.each([
    "http://example.com/",
    "https://localhost/",
    "https://example.com:8443/",
    "https://user@example.com/",
    "https://:secret@example.com/",
    "https://example.com/a b",
    "https://example.com/\n",
    "https://example.com/\u007f",
    "javascript:alert(1)//a.b",
    "file:///etc/passwd",
    "/home",
    `https://example.com/${"a".repeat(4096)}`,
    42,
    null,
  ])("keeps %j in", (raw) => expect(externalUrl(raw)).toBeNull());
});

describe("parseDeepLink", () => {
  it.each([
    ["vantro://home", "/home"],
    ["vantro://home/", "/home"],
    ["vantro://home/c/1f-2_3", "/home/c/1f-2_3"],
    ["vantro://invite/abcd", "/join/abcd"],
    ["vantro://template/x9", "/template/x9"],
  ])("%s opens %s", (raw, href) => expect(parseDeepLink(raw)).toEqual({ kind: "navigate", href }));

  it.each([
    "vantro://Home",
    "vantro://unknown",
    "vantro://",
    "vantro:home",
    "https://home/",
    "vantro://home?x=1",
    "vantro://home#top",
    "vantro://home:80",
    "vantro://me@home",
    "vantro://home/c/../../settings",
    "vantro://home/./c",
    "vantro://home/%2e%2e/c",
    "vantro://home/a%2Fb",
    "vantro://home/a%5cb",
    "vantro://home\\c",
    "vantro://home/a b",
    "vantro://home/a\tb",
    `vantro://home/${"a".repeat(600)}`,
    "vantro://invite/abc",
    `vantro://invite/${"a".repeat(41)}`,
    "vantro://invite/ab_cd",
    "vantro://invite/abcd/more",
    "vantro://discord/elsewhere",
    null,
  ])("drops %j", (raw) => expect(parseDeepLink(raw)).toBeNull());

  // The fields that a return doesn't carry are null, not missing, so the expected links spread
  // this base and replace only what the fragment sets.
  const discord = { kind: "discord", state: TOKEN, code: null, guildId: null, canceled: false };
  it.each([
    [`code=a.b~c&state=${TOKEN}`, { ...discord, code: "a.b~c" }],
    [`guild_id=12345&state=${TOKEN}&code=c`, { ...discord, code: "c", guildId: "12345" }],
    [`state=${TOKEN}&error=access_denied`, { ...discord, canceled: true }],
  ])("reads the Discord return %s", (fragment, link) => {
    expect(parseDeepLink(`vantro://discord/callback#${fragment}`)).toEqual(link);
  });

  // A return needs its state and exactly one of code and error, and a guild can't come with an
  // error. `constructor` checks that field names are looked up in a map, where inherited object
  // members are not found.
  it.each([
    "",
    "code=c",
    `state=${TOKEN}`,
    `state=${TOKEN}&code=`,
    `state=${SHORT}&code=c`,
    `state=${TOKEN}&code=c&error=access_denied`,
    `state=${TOKEN}&error=server_error`,
    `state=${TOKEN}&error=access_denied&guild_id=12345`,
    `state=${TOKEN}&code=c&guild_id=1234`,
    `state=${TOKEN}&code=c&code=c`,
    `state=${TOKEN}&code=c&scope=bot`,
    `state=${TOKEN}&code=c&constructor=x`,
    `state=${TOKEN}&code=${"c".repeat(201)}`,
  ])("drops the Discord return %j", (fragment) => {
    expect(parseDeepLink(`vantro://discord/callback#${fragment}`)).toBeNull();
  });

  // The fragment alone would be accepted here, so it is the query that makes the link null.
  it("takes no query on a return", () => {
    expect(parseDeepLink(`vantro://discord/callback?a=b#state=${TOKEN}&code=c`)).toBeNull();
  });

  const social = { kind: "social", id: TOKEN, receipt: null, error: null };
  // The same either-or rule holds for receipt and error: both together give null, and so does
  // neither.
  it.each([
    [`receipt=${TOKEN}&id=${TOKEN}`, { ...social, receipt: TOKEN }],
    [`id=${TOKEN}&error=cancelled`, { ...social, error: "cancelled" }],
    [`id=${TOKEN}&error=verification_failed`, { ...social, error: "verification_failed" }],
    [`id=${SHORT}&receipt=${TOKEN}`, null],
    [`id=${TOKEN}&receipt=${SHORT}`, null],
    [`id=${TOKEN}&receipt=${TOKEN}&error=cancelled`, null],
    [`id=${TOKEN}&error=other`, null],
    [`id=${TOKEN}`, null],
  ])("reads the sign-in return %s", (fragment, link) => {
    expect(parseDeepLink(`vantro://auth/callback#${fragment}`)).toEqual(link);
  });
});
