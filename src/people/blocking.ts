import type { Engine } from "../application/engine/engine";
import { errorMessageOr } from "../application/readable-error";
import { blockUser } from "./privacy";

/** From a dialog that is gone by the time the service answers: nobody is to think that they have blocked somebody. */
export async function blockFromAfar(engine: Engine, userId: string): Promise<void> {
  try {
    await blockUser(engine, userId);
  } catch (error) {
    engine.notice("error", errorMessageOr(error, "Couldn't block them. Try again."));
  }
}
