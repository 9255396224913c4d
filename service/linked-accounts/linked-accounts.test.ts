/*
 * Takes linked accounts through their whole life against a running service: signing in at a
 * provider, showing on a profile, being refreshed, hidden, and let go of. Ada and Ben are shared
 * by all the tests, so what one test leaves connected is still there in the next, and the order of
 * the tests matters. Changes at the providers show up only after time has passed with somebody
 * connected, which a helper takes care of.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { type LinkedAccount, UserProfile } from "../../contract/people/people-records";
import { request } from "../testing/client";
import { connectAccount, decide, openSignIn, startConnecting } from "../testing/linked-accounts";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, secondDevice } from "../testing/talk";

const HOUR = 60 * 60_000;

const service = await serviceForFile();
const [ada, ben] = [await newPerson(service, "Ada"), await newPerson(service, "Ben")];

/**
 * What the owner sees in the settings, also for a provider that isn't connected.
 */
const statusOf = async (person: Person, provider: string) => {
  const { connections } = await ask(service, person, "GET /v2/connections");
  return connections.find((status: { provider: string }) => status.provider === provider);
};
/**
 * What a viewer sees on the profile. Parsing it against the contract makes a test fail when the
 * answer has the wrong form.
 */
const shownBy = async (person: Person, viewer: Person): Promise<LinkedAccount[]> => {
  const { user } = await ask(service, viewer, `GET /v1/users/${person.userId}`);
  return v.parse(UserProfile, user).connections;
};
/** The service asks the providers while somebody is there. */
const passWithSomebodyThere = async (milliseconds: number) => {
  // The time has to pass first: the connection that is opened afterwards then finds the accounts
  // due to be asked about again.
  await passTime(service, milliseconds, ada, ben);
  await (await listen(service, ben)).close();
};

test("others see a connected account with what happened there lately, for as long as its owner wants it", async () => {
  expect(await connectAccount(service, ada, "steam", { name: "ada_plays" })).toContain("Steam is connected.");
  expect(await statusOf(ada, "steam")).toMatchObject({ connected: true, visible: true });
  const [before] = await shownBy(ada, ben);
  expect(before).toMatchObject({ name: "ada_plays", url: "https://steamcommunity.com/id/ada_plays" });
  expect(before?.items).not.toEqual([]);
  await passWithSomebodyThere(HOUR);
  // One hour moves the played provider on to the other of its two entries, so the items can't be
  // the same.
  expect((await shownBy(ada, ben))[0]?.items).not.toEqual(before?.items);

  // Hiding keeps the account connected, which is why it can be shown again without another
  // sign-in.
  await ask(service, ada, "PUT /v2/connections/steam", { visible: false });
  expect(await shownBy(ada, ben)).toEqual([]);
  await ask(service, ada, "PUT /v2/connections/steam", { visible: true });
  await ask(service, ada, "POST /v1/blocks", { userId: ben.userId });
  expect(await shownBy(ada, ben)).toEqual([]);
  // The block goes before the account does, so that the empty list below is due to the
  // disconnecting and not to the block.
  await ask(service, ada, `DELETE /v1/blocks/${ben.userId}`);
  await ask(service, ada, "DELETE /v2/connections/steam");
  expect([await shownBy(ada, ben), await statusOf(ada, "steam")]).toEqual([
    [],
    {
      provider: "steam",
      available: true,
      connected: false,
      visible: false,
      account: null,
      connectedAt: null,
    },
  ]);
});

test("two people show the same account, and each lets go of it alone", async () => {
  // Both sign in under the same name, yet each gets a record and a grant of their own.
  for (const person of [ada, ben]) await connectAccount(service, person, "trakt", { name: "sofa" });
  await ask(service, ada, "DELETE /v2/connections/trakt");
  // Ben's account is asked about again after ada's grant has ended. Had hers taken his along, his
  // would be gone by now.
  await passWithSomebodyThere(HOUR);
  expect(await shownBy(ben, ada)).toMatchObject([{ provider: "trakt", name: "sofa" }]);
});

test("a provider that is silent takes the news away and not the account, which goes when it is taken back there", async () => {
  await connectAccount(service, ada, "lastfm", { name: "ada" });
  // Ben signs in under ada's name, only with a capital. The silence then holds for her account
  // too, as her empty items show an hour later.
  const visit = { name: "Ada", decision: "silence" } as const;
  expect(await connectAccount(service, ben, "lastfm", visit)).toContain("Last.fm didn't answer properly.");
  expect((await statusOf(ben, "lastfm")).connected).toBe(false);
  await passWithSomebodyThere(HOUR);
  // The account itself stays, since a provider that doesn't answer hasn't said that the grant is
  // over.
  expect(await shownBy(ada, ben)).toMatchObject([{ name: "ada", items: [] }]);

  await connectAccount(service, ben, "lastfm", { name: "ada", decision: "take back" });
  // Ada listens before the time passes, or the event could be sent before anybody waits for it.
  const page = await listen(service, ada);
  await passWithSomebodyThere(HOUR);
  // The service notices the loss by itself and tells her open page, without any request of hers.
  await page.next("user.updated");
  await page.close();
  expect((await statusOf(ada, "lastfm")).connected).toBe(false);
});

test("a sign-in counts once, for the browser that opened it, until it expires or its owner signs out", async () => {
  const expired = /expired or was already used/;
  const name = "stranger";
  const address = await startConnecting(service, ada, "anilist");
  // The first opening ties the sign-in to this browser's cookie. Opening the same address again
  // gives no second one.
  const cookie = await openSignIn(address);
  expect(await openSignIn(address)).toBe("");
  expect(await decide(address, "", { name })).toMatch(expired);
  // The right cookie isn't enough when the form comes from another site. The refusal doesn't use
  // the sign-in up either, as the cancelling below still works.
  const foreign = await fetch(address, { method: "POST", headers: { cookie, origin: "https://evil.test" } });
  expect(foreign.status).toBe(403);
  expect(await decide(address, cookie, { name, decision: "cancel" })).toContain(
    "was cancelled on their page",
  );
  // Cancelling has used it up, so agreeing afterwards comes too late.
  expect(await decide(address, cookie, { name })).toMatch(expired);

  // A second device has a session of its own, so its sign-out ends the sign-in begun there while
  // ada stays signed in here.
  const laptop = await secondDevice(service, ada);
  const left = await startConnecting(service, laptop, "anilist");
  const place = await openSignIn(left);
  await ask(service, laptop, "POST /v2/auth/logout");
  expect(await decide(left, place, { name })).toMatch(expired);

  const late = await startConnecting(service, ada, "anilist");
  const key = await openSignIn(late);
  // Eleven minutes are enough for a sign-in that was opened but not decided to expire.
  await service.pass(11 * 60_000);
  expect(await decide(late, key, { name })).toMatch(expired);
  expect((await statusOf(ada, "anilist")).connected).toBe(false);
  // No token is sent here: only somebody who is signed in can start connecting.
  expect((await request(service.origin, "POST /v2/connections/anilist/start", {})).status).toBe(401);
});
