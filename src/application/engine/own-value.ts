/**
 * What an account is offered again at its next start, such as its last searches. It lies sealed in the account's database
 * and goes with it: whoever uses this browser next finds none of it, at whatever moment the app has ended.
 */
import * as v from "valibot";
import { utf8 } from "../../../contract/crypto/bytes";
import { type SealedName, SealedValues } from "../storage/sealed-values";
import { SharedLoad } from "./connection/shared-load";
import { type Engine, engineMemory } from "./engine";

export function ownValue<Value>(name: SealedName, schema: v.GenericSchema<unknown, Value>, none: Value) {
  const sealedOf = ({ store, device }: Engine) => new SealedValues(store, device.userId);
  const memory = engineMemory(() => ({ value: none }));
  const saves = engineMemory(
    (engine) =>
      new SharedLoad(() => sealedOf(engine).write(name, utf8(JSON.stringify(memory(engine).value)))),
  );
  return {
    /** To be called before anything shows. */
    async open(engine: Engine): Promise<void> {
      const stored = v.safeParse(schema, await sealedOf(engine).read(name));
      if (stored.success) memory(engine).value = stored.output;
    },
    get: (engine: Engine): Value => memory(engine).value,
    set(engine: Engine, value: Value): void {
      memory(engine).value = value;
      // Where it can't be kept, the next start offers what was kept before.
      saves(engine)
        .again()
        .catch(() => {});
    },
  };
}
