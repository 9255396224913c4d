/** People who have lost their keys, and mostly their password. */
import { request } from "./client";
import { expectOk, firstDevice, mailedCode, type SignedUp, signIn } from "./people";
import type { TestService } from "./running";

/** Sets a new password by the mailbox. Gives the session of a browser that has signed in with it, and has no keys. */
export async function resetPassword(service: TestService, person: SignedUp): Promise<string> {
  const { email, password } = person;
  const post = (path: string, body: object) => expectOk(request(service.origin, `POST ${path}`, body));
  await post("/v2/auth/password/forgot", { email });
  const newPassword = `${password} again`;
  const code = mailedCode(service, email);
  await post("/v2/auth/password/reset", { email, code, newPassword });
  person.password = newPassword;
  return (await expectOk(signIn(service, person))).accessToken;
}

/** Proves the mailbox, and gives what the service says to it. */
export async function askToBeginAfresh(service: TestService, { email }: SignedUp, token: string) {
  await expectOk(request(service.origin, "POST /v2/account/fresh-start/code", {}, token));
  const code = mailedCode(service, email);
  return expectOk(request(service.origin, "POST /v2/account/fresh-start", { code }, token));
}

/** For an account without any other device. Gives its new one. */
export async function beginAfresh<Who extends SignedUp>(service: TestService, person: Who) {
  const token = await resetPassword(service, person);
  const { state } = await askToBeginAfresh(service, person, token);
  if (state !== "granted") throw new Error("Another device of the account is in use");
  return { ...person, token, ...(await firstDevice(service, token)) };
}
