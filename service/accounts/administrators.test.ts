import { expect, test } from "vitest";
import { mailedCode, newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask } from "../testing/talk";

const service = await serviceForFile({ administrators: ["ada@example.test", "ben@example.test"] });

const looksAfterIt = async (person: Person): Promise<boolean> =>
  (await ask(service, person, "GET /v1/platform/me")).platformAdmin;

test("who runs the service stays so at another address, and nobody inherits it with the old one", async () => {
  const ada = await newPerson(service, "Ada");
  const newEmail = "ada@elsewhere.test";
  await ask(service, ada, "POST /v2/account/email", { password: ada.password, newEmail });
  await ask(service, ada, "POST /v2/account/email/confirm", { code: mailedCode(service, newEmail) });
  const next = await newPerson(service, "Ada");
  expect([await looksAfterIt(ada), await looksAfterIt(next)]).toEqual([true, false]);

  const ben = await newPerson(service, "Ben");
  const { password, email: confirmEmail } = ben;
  await ask(service, ben, "DELETE /v2/account", { password, confirmEmail });
  expect(await looksAfterIt(await newPerson(service, "Ben"))).toBe(false);
});
