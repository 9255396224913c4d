/** The failures of account steps. Their messages are written for people and shown as they are. */
import { ReadableError } from "../readable-error";

/** Setting up this browser was refused. */
export class DeviceSetupError extends ReadableError {
  override readonly name = "DeviceSetupError";
}

export class PasskeyError extends ReadableError {
  override readonly name = "PasskeyError";
}

/** The person closed the passkey prompt, which isn't worth a message. */
export class PasskeyCancelled extends ReadableError {
  override readonly name = "PasskeyCancelled";

  constructor() {
    super("cancelled");
  }
}

/** The server may still list this device. The message is the reason. */
export class SignOutUnconfirmedError extends ReadableError {
  override readonly name = "SignOutUnconfirmedError";
}
