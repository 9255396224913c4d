import { engineMemory } from "../engine";

/**
 * When single records were last told to have changed, come or gone: of those, a list that was asked for before may bring
 * what is no longer so.
 */
export class RecordChanges {
  private readonly times = new Map<string, number>();
  /** When the newest list of all that has come was asked for. */
  private allAskedAt = Number.NEGATIVE_INFINITY;

  note(id: string): void {
    this.times.set(id, performance.now());
  }

  /** Since that time of `performance.now()`. */
  hasSince(began: number, id: string): boolean {
    const time = this.times.get(id);
    return time !== undefined && time >= began;
  }

  /** Whether another list of all, which was asked for later, has come before this one. */
  isOvertaken(began: number): boolean {
    if (began < this.allAskedAt) return true;
    this.allAskedAt = began;
    return false;
  }

  /** The list without what it missed: there, what is known counts. */
  newest<Item extends { id: string }>(
    known: readonly Item[],
    list: readonly Item[],
    began: number,
  ): readonly Item[] {
    const newer = new Map(known.filter(({ id }) => this.hasSince(began, id)).map((item) => [item.id, item]));
    if (!list.some(({ id }) => this.hasSince(began, id)) && newer.size === 0) return list;
    const merged = list.flatMap((item) => {
      if (!this.hasSince(began, item.id)) return [item];
      const current = newer.get(item.id);
      newer.delete(item.id);
      return current ? [current] : [];
    });
    return [...merged, ...newer.values()];
  }

  /** The same for a list of all that there are. One that a newer list has overtaken changes nothing. */
  newestOfAll<Item extends { id: string }>(
    known: readonly Item[],
    list: readonly Item[],
    began: number,
  ): readonly Item[] {
    return this.isOvertaken(began) ? known : this.newest(known, list, began);
  }
}

export const conversationChanges = engineMemory(() => new RecordChanges());
export const communityChanges = engineMemory(() => new RecordChanges());
