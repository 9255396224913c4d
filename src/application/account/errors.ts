/** The failures of account steps. Their messages are written for people and shown as they are. */

/** Setting up this browser was refused. */
export class DeviceSetupError extends Error {
  override readonly name = "DeviceSetupError";
}

export class PasskeyError extends Error {
  override readonly name = "PasskeyError";
}

/** The person closed the passkey prompt, which isn't worth a message. */
export class PasskeyCancelled extends Error {
  override readonly name = "PasskeyCancelled";

  constructor() {
    super("cancelled");
  }
}

/** The server may still list this device. The message is the reason. */
export class SignOutUnconfirmedError extends Error {
  override readonly name = "SignOutUnconfirmedError";
}
