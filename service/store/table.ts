/** A table that stays small: all of it is in memory, and each change is written before it counts. */
import { type Database, isDiskFull } from "./database";

export interface Stored {
  readonly id: string | number;
}

/** Tables and indexes may be asked for by name as often as is handy. */
export function openOnce<T>(opened: Map<string, unknown>, name: string, open: () => T): T {
  if (!opened.has(name)) opened.set(name, open());
  return opened.get(name) as T;
}

/** Records are replaced, never changed in place: the data learns only of `put`, `update` and `remove`. */
export abstract class Records<T extends Stored> {
  abstract get(id: T["id"]): T | undefined;
  abstract put(record: T): T;
  abstract remove(id: T["id"]): void;

  /** Changes members of a record as it stands now, whatever happened since the caller read it. */
  update(id: T["id"], change: Partial<Omit<T, "id">>): T {
    const record = this.get(id);
    if (!record) throw new Error(`The record ${id} is gone`);
    return this.put({ ...record, ...change });
  }
}

/** What changes that belong together have changed. */
export interface Changed {
  /** Reads what the database holds. */
  load(): void;
}

export class Table<T extends Stored> extends Records<T> implements Changed {
  private readonly records = new Map<T["id"], T>();
  /** Records by a value that they have in common, for the members that somebody has asked for. */
  private readonly groups = new Map<keyof T, Map<unknown, Map<T["id"], T>>>();

  constructor(
    private readonly database: Database,
    private readonly name: string,
    /** Where it notes that it isn't as it was. */
    private readonly changed: Set<Changed>,
  ) {
    super();
    this.load();
  }

  /** In the order in which it came. */
  load(): void {
    this.records.clear();
    this.groups.clear();
    const sql = "SELECT record FROM small_tables WHERE name = ? ORDER BY rowid";
    for (const text of this.database.read(sql, this.name)) {
      const record = JSON.parse(String(text)) as T;
      this.records.set(record.id, record);
    }
  }

  get(id: T["id"]): T | undefined {
    return this.records.get(id);
  }

  find(test: (record: T) => boolean): T | undefined {
    for (const record of this.records.values()) if (test(record)) return record;
    return undefined;
  }

  filter(test: (record: T) => boolean): T[] {
    return [...this.records.values()].filter(test);
  }

  /** The records with this value, found without a look at the others. */
  listBy<K extends keyof T>(member: K, value: T[K]): T[] {
    if (!this.groups.has(member)) {
      this.groups.set(member, new Map());
      for (const record of this.records.values()) this.group(member, record);
    }
    return [...(this.groups.get(member)?.get(value)?.values() ?? [])];
  }

  put(record: T): T {
    this.changed.add(this);
    const sql =
      "INSERT INTO small_tables (name, id, record) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET record = excluded.record";
    this.database.run(sql, this.name, record.id, JSON.stringify(record));
    this.hold(record);
    return record;
  }

  /** For what isn't worth a refusal, such as when a session was last used: on a full disk it counts until the next start. */
  note(record: T): T {
    try {
      return this.put(record);
    } catch (error) {
      // Changes that belong together are all kept, or none.
      if (this.database.isTogether || !isDiskFull(error)) throw error;
      this.hold(record);
      return record;
    }
  }

  private hold(record: T): void {
    const before = this.records.get(record.id);
    this.records.set(record.id, record);
    for (const member of this.groups.keys()) {
      if (before && before[member] !== record[member]) this.ungroup(member, before);
      this.group(member, record);
    }
  }

  remove(id: T["id"]): void {
    const record = this.records.get(id);
    if (!record) return;
    this.changed.add(this);
    this.database.run("DELETE FROM small_tables WHERE name = ? AND id = ?", this.name, id);
    this.records.delete(id);
    for (const member of this.groups.keys()) this.ungroup(member, record);
  }

  removeWhere(test: (record: T) => boolean): void {
    for (const record of this.filter(test)) this.remove(record.id);
  }

  private group(member: keyof T, record: T): void {
    const groups = this.groups.get(member);
    const group = groups?.get(record[member]) ?? new Map<T["id"], T>();
    groups?.set(record[member], group.set(record.id, record));
  }

  private ungroup(member: keyof T, record: T): void {
    const groups = this.groups.get(member);
    const group = groups?.get(record[member]);
    group?.delete(record.id);
    if (group?.size === 0) groups?.delete(record[member]);
  }
}
