// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { fromBase64Url, toBase64Url } from "../../../../contract/crypto/bytes";
import { ServerInfo } from "../../../../contract/server-info";
import { Authenticator } from "../../../../service/testing/authenticator";
import { newPerson } from "../../../../service/testing/people";
import { startTestService, type TestService } from "../../../../service/testing/running";
import { ApiClient } from "../../api/api";
import { passkeyRpIdFor, signInWithPasskey } from "./passkeys";
import { registerPasskey } from "./register-passkey";

/**
 * The service is started with this origin and the authenticator's answers name it, so the two have
 * to agree for a passkey to be accepted.
 */
const ORIGIN = "http://localhost:4173";

let service: TestService;
const authenticator = new Authenticator();
const create = vi.fn();
const get = vi.fn();

beforeAll(async () => {
  service = await startTestService({ webOrigins: [ORIGIN] });
  // Node has no passkey prompt. These two mocks take the browser's place, and each test decides
  // how they answer.
  vi.stubGlobal("navigator", { credentials: { create, get } });
});
afterAll(() => service.end());

interface Answer {
  id: string;
  response: Record<string, string>;
}

/** What a browser makes of the authenticator's answer: bytes in place of texts. */
function platformCredential({ id, response }: Answer) {
  // The transports are taken out before the decoding, since they aren't base64url text. They come
  // back through getTransports, as in a browser; an answer without them has no such method, which
  // registering has to cope with.
  const { transports, ...texts } = response;
  const bytes = Object.entries(texts).map(([name, text]) => [name, fromBase64Url(text).buffer]);
  return {
    id,
    rawId: fromBase64Url(id).buffer,
    type: "public-key",
    authenticatorAttachment: null,
    getClientExtensionResults: () => ({}),
    response: { ...Object.fromEntries(bytes), ...(transports && { getTransports: () => transports }) },
  };
}

/**
 * The origin is fixed while the challenge and rpId come from the service's options, just as a
 * browser adds the origin of the page by itself.
 */
const ceremony = (challenge: Uint8Array, rpId: string) => ({
  challenge: toBase64Url(challenge),
  rpId,
  origin: ORIGIN,
});

/**
 * Signing in starts without a session, so this client has no credentials.
 */
const anyone = () => ({ api: new ApiClient(service.origin) });
/**
 * The code under test looks at an error's name alone, so a plain Error can stand for the browser's
 * DOMException.
 */
const failure = (name: string) => Object.assign(new Error(), { name });

test("a passkey that was made here signs in", async () => {
  const person = await newPerson(service, "Paz");
  const credentials = { token: () => person.token, reauthenticate: async () => false };
  const session = { api: new ApiClient(service.origin, credentials) };
  // Answers a single prompt. A second one would get undefined from the bare mock and end as
  // PasskeyCancelled.
  create.mockImplementationOnce(async ({ publicKey }) => {
    expect(publicKey).toMatchObject({ attestation: "none", excludeCredentials: [] });
    // The id has been decoded to bytes by now, so it takes a TextDecoder to see the account's id
    // in it.
    expect(new TextDecoder().decode(publicKey.user.id)).toMatch(/^acc/);
    return platformCredential(authenticator.create(ceremony(publicKey.challenge, publicKey.rp.id)) as Answer);
  });
  const passkey = await registerPasskey(session, "localhost", "Chrome on Linux");
  expect(passkey.name).toBe("Chrome on Linux");

  get.mockImplementationOnce(async ({ publicKey }) => {
    // With an empty allowCredentials the request doesn't say who is signing in. The authenticator
    // has to find the passkey itself, and the grant's email shows that it belongs to the right
    // person.
    expect(publicKey).toMatchObject({ userVerification: "required", allowCredentials: [] });
    return platformCredential(authenticator.get(ceremony(publicKey.challenge, publicKey.rpId)) as Answer);
  });
  const grant = await signInWithPasskey(anyone(), "localhost", "Laptop");
  expect(grant.account.email).toBe(person.email);

  create.mockImplementationOnce(async ({ publicKey }) => {
    // By now the service knows the first passkey and lists it for exclusion. Its id has to arrive
    // as bytes, or a browser would refuse the options.
    expect(publicKey.excludeCredentials[0].id).toBeInstanceOf(Uint8Array);
    throw failure("InvalidStateError");
  });
  await expect(registerPasskey(session, "localhost", "Again")).rejects.toMatchObject({
    name: "PasskeyError",
    message: "This computer already has a passkey for this account.",
  });
});

const UNUSABLE = "This computer couldn't use a passkey. Try again, or sign in with your password.";

// The last row shows that InvalidStateError has its special sentence only when a passkey is being
// made; here it gives the general one.
test.each([
  [() => Promise.reject(failure("NotAllowedError")), "PasskeyCancelled", "cancelled"],
  [() => Promise.reject(failure("AbortError")), "PasskeyCancelled", "cancelled"],
  [() => Promise.resolve(null), "PasskeyCancelled", "cancelled"],
  [
    () => Promise.reject(failure("SecurityError")),
    "PasskeyError",
    "This computer won't use passkeys for Vantro.",
  ],
  [() => Promise.reject(failure("InvalidStateError")), "PasskeyError", UNUSABLE],
])("signing in when the prompt ends otherwise (%#)", async (answer, name, message) => {
  get.mockImplementationOnce(answer);
  const signIn = signInWithPasskey(anyone(), "localhost", "Laptop");
  await expect(signIn).rejects.toMatchObject({ name, message });
});

test("options that can't be read open no prompt", async () => {
  // Earlier tests have used this mock, and their calls would count against the expectation at the
  // end.
  get.mockClear();
  const { api } = anyone();
  // An asterisk isn't in the base64url alphabet, so the challenge can't be decoded. That happens
  // inside the callback given to promptForPasskey, ahead of the call to get, and therefore shows
  // up as the general sentence.
  vi.spyOn(api, "json").mockResolvedValue({ challengeId: "1", options: { challenge: "*" } });
  await expect(signInWithPasskey({ api }, "localhost", "Laptop")).rejects.toThrow(UNUSABLE);
  expect(get).not.toHaveBeenCalled();
});

test("passkeys are offered only where the service lists the page's very origin", async () => {
  // The info comes from the running service, so its list holds ORIGIN. Availability is passed in,
  // because Node lacks PublicKeyCredential and the default would be false.
  const info = await new ApiClient(service.origin).json("GET", "/v1/server-info", ServerInfo);
  expect(passkeyRpIdFor(info, ORIGIN, true)).toBe("localhost");
  // The same host without the port is another origin, so it isn't offered.
  expect(passkeyRpIdFor(info, "http://localhost", true)).toBeNull();
  expect(passkeyRpIdFor(info, ORIGIN, false)).toBeNull();
  expect(passkeyRpIdFor(info, "", true)).toBeNull();
  expect(passkeyRpIdFor({ ...info, passkeys: null }, ORIGIN, true)).toBeNull();
  expect(passkeyRpIdFor(null, ORIGIN, true)).toBeNull();
});
