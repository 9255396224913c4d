/**
 * The service's records: tables of plain JSON in memory, kept in one file. The file is always whole, because each
 * version is written beside it and then takes its place. It trails the memory by a moment; `close` catches up.
 */
import { mkdir, open, readFile, rename } from "node:fs/promises";
import { join } from "node:path";

const WRITE_DELAY_MS = 100;

export interface Stored {
  id: string;
}

/** Records are replaced, never changed in place: the file learns only of `put`, `update` and `remove`. */
export class Table<T extends Stored> {
  constructor(
    private readonly records: Map<string, T>,
    private readonly changed: () => void,
  ) {}

  get(id: string): T | undefined {
    return this.records.get(id);
  }

  find(test: (record: T) => boolean): T | undefined {
    for (const record of this.records.values()) if (test(record)) return record;
    return undefined;
  }

  filter(test: (record: T) => boolean): T[] {
    return [...this.records.values()].filter(test);
  }

  put(record: T): T {
    this.records.set(record.id, record);
    this.changed();
    return record;
  }

  /** Changes members of a record as it stands now, whatever happened since the caller read it. */
  update(id: string, change: Partial<Omit<T, "id">>): T {
    const record = this.records.get(id);
    if (!record) throw new Error(`The record ${id} is gone`);
    return this.put({ ...record, ...change });
  }

  remove(id: string): void {
    if (this.records.delete(id)) this.changed();
  }

  removeWhere(test: (record: T) => boolean): void {
    for (const record of this.filter(test)) this.remove(record.id);
  }
}

export class Store {
  private readonly tables = new Map<string, Map<string, Stored>>();
  private timer: NodeJS.Timeout | null = null;
  private writing: Promise<void> = Promise.resolve();
  private dirty = false;

  private constructor(
    private readonly file: string,
    private readonly reportFailure: (error: unknown) => void,
  ) {}

  static async open(folder: string, reportFailure: (error: unknown) => void): Promise<Store> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const store = new Store(join(folder, "service.json"), reportFailure);
    const text = await readFile(store.file, "utf8").catch((error: NodeJS.ErrnoException) => {
      if (error.code === "ENOENT") return "{}";
      throw error;
    });
    const content = JSON.parse(text) as Record<string, Stored[]>;
    for (const [name, records] of Object.entries(content)) {
      store.tables.set(name, new Map(records.map((record) => [record.id, record])));
    }
    return store;
  }

  /** Each table belongs to one module, which alone knows the form of its records. */
  table<T extends Stored>(name: string): Table<T> {
    const records = this.tables.get(name) ?? new Map<string, Stored>();
    this.tables.set(name, records);
    return new Table(records as Map<string, T>, () => this.schedule());
  }

  /** Writes what is still only in memory. */
  async close(): Promise<void> {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    await this.writing;
    if (this.dirty) await this.write();
  }

  private schedule(): void {
    this.dirty = true;
    this.timer ??= setTimeout(() => {
      this.timer = null;
      this.writing = this.writing.then(() => this.write()).catch(this.reportFailure);
    }, WRITE_DELAY_MS);
  }

  private async write(): Promise<void> {
    this.dirty = false;
    const content = Object.fromEntries(
      [...this.tables].map(([name, records]) => [name, [...records.values()]]),
    );
    const temporary = `${this.file}.new`;
    try {
      const handle = await open(temporary, "w", 0o600);
      try {
        await handle.writeFile(JSON.stringify(content));
        await handle.sync();
      } finally {
        await handle.close();
      }
      await rename(temporary, this.file);
    } catch (error) {
      this.dirty = true;
      throw error;
    }
  }
}
