/** Long work that nobody waits for, piece by piece: others are served in between. */
import type { Service } from "./service";
import type { Stored, Table } from "./store/table";
import { PIECE_MS } from "./turns";

/** What fails, such as on a full disk, the next start goes on with. */
export async function inPieces(
  { store, log }: Pick<Service, "store" | "log">,
  name: string,
  piece: () => boolean,
): Promise<void> {
  await store.inPieces(piece).catch((error) => log(`${name} broke off: ${error.stack ?? error}`));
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
      const begun = inPieces(service, name, () => workOnNext(service));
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
