/**
 * The keys of the people whom the user talks with directly. They are trusted when they are first seen, and kept on this
 * device, so that whoever was away when somebody's key changed is warned as well.
 */
import * as v from "valibot";
import { record } from "../../../../contract/reading/record";
import type { AppState } from "../../state/app-state";
import { withIdentity } from "../../state/state-changes";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { ownValue } from "../own-value";
import { SharedLoad, TOLD_TOGETHER_MS } from "./shared-load";

/** The service answers no more at once, and the others come when they write again. */
const MOST_PEOPLE = 200;

const Pin = record({
  userId: v.string(),
  identityKey: v.string(),
  changedTo: v.nullable(v.string()),
  verified: v.boolean(),
});

const kept = ownValue("trustedKeys", v.array(Pin), []);
const looks = engineMemory((engine) => new SharedLoad(() => lookAtKeys(engine), TOLD_TOGETHER_MS));

/** With whom the user has talked last. */
function partners({ conversations }: Pick<AppState, "conversations">, ownId: string): string[] {
  const direct = Object.values(conversations).filter(({ type }) => type === "DM");
  direct.sort((one, other) => other.updatedAt - one.updatedAt);
  const people = direct.flatMap(({ members = [] }) =>
    members.flatMap(({ id }) => (id === ownId ? [] : [id])),
  );
  return people.slice(0, MOST_PEOPLE);
}

async function lookAtKeys(engine: Engine): Promise<void> {
  const userIds = partners(engine.state.get(), engine.device.userId);
  // What can't be looked at now is looked at with the next refresh.
  if (userIds.length > 0) await engine.directory.know(userIds).catch(() => {});
  await keepTrustedKeys(engine);
}

export async function keepTrustedKeys(engine: Engine): Promise<void> {
  const userIds = partners(engine.state.get(), engine.device.userId);
  const pins = await Promise.all(userIds.map((userId) => engine.store.pin(userId)));
  kept.set(
    engine,
    pins.filter((pin) => pin !== null),
  );
}

export const TRUSTED_KEYS: EngineArea = {
  async open(engine) {
    await kept.open(engine);
    for (const pin of kept.get(engine)) {
      await engine.store.putPin(pin);
      if (pin.changedTo !== null) engine.state.update((state) => withIdentity(state, pin));
    }
  },
  refreshed: (engine) => void looks(engine).again(),
  entered(engine, conversations) {
    if (conversations.some(({ type }) => type === "DM")) void looks(engine).told();
  },
  frames: {
    "devices.changed": (engine, { userId }) => {
      if (partners(engine.state.get(), engine.device.userId).includes(userId)) void looks(engine).told();
    },
  },
};
