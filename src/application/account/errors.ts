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

/** They are on this device alone. */
export class UnsentMessagesError extends ReadableError {
  override readonly name = "UnsentMessagesError";
  /** What it means to sign out all the same. */
  readonly consequence: string;

  constructor(hasMessages = true, hasChanges = false) {
    const messages = hasChanges ? "messages, edits and deletions" : "messages";
    super(`Some of your ${hasMessages ? messages : "edits and deletions"} haven't been sent yet`);
    const loss = hasMessages ? "lose them" : "leave those messages as they were for everybody";
    this.consequence = `Try again later, or sign out anyway and ${loss}.`;
  }
}

/** The server may still list this device. The message is the reason. */
export class SignOutUnconfirmedError extends ReadableError {
  override readonly name = "SignOutUnconfirmedError";
  /** What it means to sign out all the same. */
  readonly consequence: string;

  constructor(reason: string, cause: unknown) {
    super(reason, { cause });
    this.consequence =
      cause instanceof UnsentMessagesError
        ? cause.consequence
        : "The server couldn't confirm removal. Try again later, or sign out anyway and remove this computer from Devices elsewhere.";
  }
}

/** The account is deleted, and this browser still holds its own copy. */
export class LeftoverError extends ReadableError {
  override readonly name = "LeftoverError";

  constructor(cause: unknown) {
    super("Your account is deleted, but this computer's copy of it couldn't be erased.", { cause });
  }
}
