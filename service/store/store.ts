/**
 * The service's records, in an embedded database. There are two kinds of tables:
 *
 * - `store.table` for what stays small and is looked at as a whole, such as accounts and devices;
 * - `store.largeTable` for what grows with use, such as messages. It is read through indexes, never searched:
 *
 *       const messages = service.store.largeTable<MessageRecord>("messages");
 *       const byConversation = messages.index("conversationId", "serverTs");
 *
 *       messages.put(message);
 *       const earlier = { before: { serverTs, id }, limit: 60, descending: true };
 *       const page = byConversation.list({ conversationId }, earlier);
 *
 * A change is kept as soon as its call returns, even if the process is killed right after, and once `kept` resolves also
 * if the power goes: answers wait for that. Changes that belong together go into `store.together(() => …)`, without a pause
 * between them: all of them are kept, or none.
 */
import { setTimeout as rest } from "node:timers/promises";
import { nextTurn, PIECE_MS } from "../turns";
import { Database } from "./database";
import { LargeTable } from "./large-table";
import { type Changed, openOnce, type Stored, Table } from "./table";

export class Store {
  private readonly tables = new Map<string, Table<Stored>>();
  private readonly largeTables = new Map<string, LargeTable<Stored>>();
  /** Since the changes began that belong together. */
  private readonly changed = new Set<Changed>();
  private isTogether = false;
  /** What is to be done once they are kept. */
  private next: (() => void)[] = [];

  private constructor(private readonly database: Database) {}

  static open(folder: string): Store {
    const database = Database.open(folder);
    const columns = "name TEXT, id, record TEXT NOT NULL, PRIMARY KEY (name, id)";
    database.run(`CREATE TABLE IF NOT EXISTS small_tables (${columns})`);
    return new Store(database);
  }

  /** Each table belongs to one module, which alone knows the form of its records. */
  table<T extends Stored>(name: string): Table<T> {
    return openOnce(this.tables, name, () =>
      this.database.explained(() => new Table<T>(this.database, name, this.changed)),
    );
  }

  largeTable<T extends Stored>(name: string): LargeTable<T> {
    return openOnce(this.largeTables, name, () => new LargeTable<T>(this.database, name));
  }

  /** 1, 2, 3 …: each number of a sequence is given once, also across restarts. */
  nextNumber(sequence: string): number {
    const sequences = this.table<Sequence>("sequences");
    const last = (sequences.get(sequence)?.last ?? 0) + 1;
    return sequences.put({ id: sequence, last }).last;
  }

  together<T>(work: () => T): T {
    const isOutermost = !this.isTogether;
    if (isOutermost) this.changed.clear();
    const before = this.next.length;
    this.isTogether = true;
    let result: T;
    try {
      result = this.database.together(() => {
        const changed = work();
        if (changed instanceof Promise) throw new Error("Changes made together can't wait for anything");
        return changed;
      });
    } catch (error) {
      this.next.length = before;
      for (const table of this.changed) table.load();
      for (const table of this.largeTables.values()) table.checkAgain();
      throw error;
    } finally {
      if (isOutermost) this.isTogether = false;
    }
    if (!isOutermost) return result;
    for (const follow of this.next.splice(0)) follow();
    return result;
  }

  /** Has this done once the changes that belong together are kept, and not at all when they are taken back. */
  afterwards(follow: () => void): void {
    if (this.isTogether) this.next.push(follow);
    else follow();
  }

  /**
   * Long work, piece by piece, until one gives false: others are served in between. It breaks off with the store, so what
   * is left to do has to be in the records.
   */
  async inPieces(piece: () => boolean): Promise<void> {
    do {
      // As long as a piece takes: others get half of the time.
      await rest(PIECE_MS);
      await nextTurn();
    } while (this.database.isOpen && piece());
  }

  get isOpen(): boolean {
    return this.database.isOpen;
  }

  /** Resolves when all that was changed until now survives a power cut, too. */
  kept(): Promise<void> {
    return this.database.kept();
  }

  /** Whether there are records from an earlier start. */
  hasRecords(): boolean {
    return this.database.read("SELECT 1 FROM small_tables LIMIT 1").length > 0;
  }

  /** Takes what was removed off the disk at once, and not only with the changes that follow. */
  settle(): void {
    this.database.settle();
  }

  close(): void {
    this.database.close();
  }
}

interface Sequence {
  id: string;
  last: number;
}
