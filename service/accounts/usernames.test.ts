import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask } from "../testing/talk";

const HOUR = 60 * 60_000;

const service = await serviceForFile();

const take = async (person: Person, username: string) =>
  (await request(service.origin, "PATCH /v1/users/me", { username }, person.token)).code;

test("a username that somebody gives up stays theirs for seven days, whichever way others come to theirs", async () => {
  const anna = await newPerson(service, "Anna");
  const ben = await newPerson(service, "Ben");
  expect(await take(anna, "anna.b")).toBeNull();
  expect(await take(ben, "anna")).toBe("username_taken");
  const other = await newPerson(service, "Änna");
  expect(other.username).toBe("anna2");
  const { bot } = await ask(service, ben, "POST /v2/developer/bots", { name: "Anna" });
  expect(bot.username).toBe("anna3");

  await passTime(service, 2 * HOUR, anna, ben);
  expect(await take(anna, "anna")).toBeNull();
  await passTime(service, 2 * HOUR, anna, ben);
  expect(await take(anna, "anna.c")).toBeNull();
  // From the last time that it was hers.
  await passTime(service, 7 * 24 * HOUR - 2 * HOUR, anna, ben);
  expect(await take(ben, "anna")).toBe("username_taken");
  await passTime(service, 3 * HOUR, anna, ben);
  expect(await take(ben, "anna")).toBeNull();
});

test("an ended account holds no names", async () => {
  const [zoe, yan] = [await newPerson(service, "Zoe"), await newPerson(service, "Yan")];
  expect(await take(zoe, "zoe.b")).toBeNull();
  const { password, email: confirmEmail } = zoe;
  await ask(service, zoe, "DELETE /v2/account", { password, confirmEmail });
  expect(await take(yan, "zoe")).toBeNull();
});
