/*
 * Checks that the end of an account takes along what its owner had set, and leaves alone what
 * somebody else had. Two people make the same settings and block each other, then one deletes her
 * account. The service is stopped before its folder is opened as a bare store, so the test reads
 * the records themselves and not what routes would show of them.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { startService } from "../server";
import { Store } from "../store/store";
import { newPerson } from "../testing/people";
import { ask } from "../testing/talk";

it("keeps nothing that somebody had set when their account ends", async () => {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const service = await startService({ data, passwordCost: 2 });
  const [ada, ben] = [await newPerson(service, "Ada"), await newPerson(service, "Ben")];
  for (const [person, other] of [
    [ada, ben],
    [ben, ada],
  ] as const) {
    await ask(service, person, "PATCH /v1/users/me", { phone: "+49301234567" });
    await ask(service, person, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
    await ask(service, person, "PUT /v1/users/me/presence", { mode: "dnd" });
    await ask(service, person, "POST /v1/blocks", { userId: other.userId });
  }
  const { email: confirmEmail, password } = ada;
  await ask(service, ada, "DELETE /v2/account", { confirmEmail, password });
  await service.stop();

  const store = Store.open(data);
  for (const name of ["profiles", "messaging-privacy", "presence"]) {
    // The filter lets everything through, so a leftover under any other id would show up, too.
    const ids = store.table(name).filter(() => true);
    expect(ids.map(({ id }) => id)).toEqual([ben.userId]);
  }
  const blocks = store.largeTable<{ id: string; blockerId: string }>("blocks").index("blockerId");
  // Ada's block of Ben is gone with her; Ben's block of Ada is his own and stays.
  expect([ada, ben].map(({ userId }) => blocks.count({ blockerId: userId }))).toEqual([0, 1]);
  store.close();
  await rm(data, { recursive: true });
});
