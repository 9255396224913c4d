import { engineMemory } from "../engine";

/**
 * When single records were last told to have changed, come or gone: of those, a list that was asked for before may bring
 * what is no longer so.
 */
export class RecordChanges {
  private readonly times = new Map<string, number>();

  note(id: string): void {
    this.times.set(id, performance.now());
  }

  /** Since that time of `performance.now()`. */
  hasSince(began: number, id: string): boolean {
    const time = this.times.get(id);
    return time !== undefined && time >= began;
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
}

export const conversationChanges = engineMemory(() => new RecordChanges());
export const communityChanges = engineMemory(() => new RecordChanges());
