import type { Service } from "./service";

/** Long work that nobody waits for. Where it fails, as on a full disk, the next start goes on with it. */
export async function inPieces(
  { store, log }: Pick<Service, "store" | "log">,
  name: string,
  piece: () => boolean,
): Promise<void> {
  await store.inPieces(piece).catch((error) => log(`${name} broke off: ${error.stack ?? error}`));
}
