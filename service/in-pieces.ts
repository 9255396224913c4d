/** Long work that nobody waits for, piece by piece: others are served in between. */
import type { Service } from "./service";
import { isDiskFull } from "./store/database";
import type { Stored, Table } from "./store/table";
import { PIECE_MS } from "./turns";

/** By then there may be room again. */
const FULL_DISK_MS = 60_000;

/** What a full disk breaks off is tried again after a while. Where it fails otherwise, the next start goes on with it. */
export async function inPieces(
  service: Pick<Service, "store" | "log">,
  name: string,
  piece: () => boolean,
  goOn = () => inPieces(service, name, piece),
): Promise<void> {
  const { store, log } = service;
  await store.inPieces(piece).catch((error) => {
    log(`${name} broke off: ${error.stack ?? error}`);
    if (isDiskFull(error)) setTimeout(() => void goOn(), FULL_DISK_MS).unref();
  });
}

/** What was removed may be found in the database's log for so long. To take it out costs everybody some of their time. */
const SETTLED_MS = 10_000;

const unsettled = new WeakSet<Service>();

/** Once for all that is removed in a while. */
export function settleLater(service: Service): void {
  if (unsettled.has(service)) return;
  unsettled.add(service);
  const settle = () => {
    unsettled.delete(service);
    service.store.settle();
    return false;
  };
  setTimeout(() => void inPieces(service, "Clearing the log", settle), SETTLED_MS).unref();
}

/** Work that stands in the records of a table until it is done. */
export interface NotedWork<T extends Stored> {
  /** Mostly so many steps are enough, and it is done at once. Otherwise it goes on when others have been served. */
  begin(service: Service, record: T, steps?: number): void;
  /** At the start, for what was left undone. Resolves when nothing is left to do. */
  goOn(service: Service): Promise<void>;
}

/**
 * What the records are about has to be decided by then: only what follows from it is left to do. A step does a little of
 * it, may note in its record how far it is, and gives whether there is more.
 */
export function notedWork<T extends Stored>(
  name: string,
  tableOf: (service: Service) => Table<T>,
  step: (service: Service, record: T) => boolean,
): NotedWork<T> {
  const running = new WeakMap<Service, Promise<void>>();
  let turn = 0;

  const workOnNext = (service: Service): boolean => {
    const table = tableOf(service);
    const records = table.filter(() => true);
    // Each in its turn: whoever begins the same again and again holds up nobody else's.
    const next = records[turn++ % records.length];
    if (!next) {
      // From now on a new record needs somebody who begins again.
      running.delete(service);
      settleLater(service);
      return false;
    }
    const end = performance.now() + PIECE_MS;
    service.store.together(() => {
      while (step(service, table.get(next.id) ?? next)) if (performance.now() > end) return;
      table.remove(next.id);
    });
    return true;
  };

  const goOn = async (service: Service) => {
    // Whatever came before it may have outlasted the service.
    if (!service.store.isOpen) return;
    if (!running.has(service) && tableOf(service).find(() => true)) {
      const begun = inPieces(
        service,
        name,
        () => workOnNext(service),
        () => goOn(service),
      );
      running.set(service, begun);
      await begun;
      // It may have broken off.
      if (running.get(service) === begun) running.delete(service);
    }
    await running.get(service);
  };

  return {
    goOn,
    begin(service, record, steps = 1) {
      const table = tableOf(service);
      service.store.together(() => {
        table.put(record);
        for (let done = 0; done < steps; done++) {
          if (!step(service, table.get(record.id) ?? record)) return table.remove(record.id);
        }
        service.store.afterwards(() => void goOn(service));
      });
    },
  };
}
