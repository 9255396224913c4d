/** Trusting a contact's new security key, which sets free what has waited for it. */
import { keepTrustedKeys } from "./connection/trusted-keys";
import type { Engine } from "./engine";
import { changeMessage } from "./messages/message-status";
import { kickOutbox } from "./messages/outbox";
import { tryHeld } from "./messages/receive";

/** Does nothing when no key waits to be accepted. */
export async function acceptIdentity(engine: Engine, userId: string): Promise<void> {
  const { store, directory } = engine;
  const pin = await store.pin(userId);
  if (!pin?.changedTo) return;
  await directory.acceptIdentity(userId, pin.changedTo);
  await keepTrustedKeys(engine);
  for (const record of await store.outbox()) {
    if (!record.held) continue;
    await store.putOutbox({ ...record, held: false, nextAttemptAt: 0, lastError: null });
    await changeMessage(engine, record.messageId, (message) =>
      message.status === "HELD" ? { ...message, status: "SENDING", errorText: null } : null,
    );
  }
  await tryHeld(engine);
  kickOutbox(engine);
}
