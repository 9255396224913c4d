/** A table that grows with use: it stays in the database, and is read by id or through the indexes it declares. */
import type { Database, Scalar } from "./database";
import { openOnce, Records, type Stored } from "./table";

/** The members of a record that an index can hold. */
type Indexed<T> = { [K in keyof T]-?: T[K] extends Scalar | undefined ? K : never }[keyof T] & string;

export interface Range<T> {
  /** Only what comes after this place, without the place itself. A record of the table will do. */
  after?: Partial<T>;
  before?: Partial<T>;
}

export interface Page<T> extends Range<T> {
  limit?: number;
  /** The last records first. */
  descending?: boolean;
}

export class LargeTable<T extends Stored> extends Records<T> {
  private readonly table: string;
  private readonly indexes = new Map<string, unknown>();
  private readonly orders: (readonly string[])[] = [];
  private readonly access: Pick<Database, "read" | "run"> = {
    // Who only looks makes no table: they may read on while the disk is full.
    read: (sql, ...values) =>
      this.isMade || this.columns().length > 0 ? this.made().read(sql, ...values) : [],
    run: (sql, ...values) => this.made().run(sql, ...values),
  };
  private isMade = false;

  constructor(
    private readonly database: Database,
    private readonly name: string,
  ) {
    super();
    this.table = quoted(name);
  }

  get(id: T["id"]): T | undefined {
    const [text] = this.access.read(`SELECT record FROM ${this.table} WHERE id = ?`, id);
    return text === undefined ? undefined : JSON.parse(String(text));
  }

  put(record: T): T {
    const sql = `INSERT INTO ${this.table} (id, record) VALUES (?, ?) ON CONFLICT DO UPDATE SET record = excluded.record`;
    this.access.run(sql, record.id, JSON.stringify(record));
    return record;
  }

  remove(id: T["id"]): void {
    this.access.run(`DELETE FROM ${this.table} WHERE id = ?`, id);
  }

  /**
   * Finds records by the first of these members and orders them by the others, in the end by id. An index can be
   * declared when the table has records already. Members that give the order must not be null.
   */
  index<K extends Indexed<T>>(...members: K[]): Index<T, K | "id"> {
    return openOnce(this.indexes, members.join(), () => {
      const order = [...new Set([...members, "id" as const])];
      this.orders.push(order);
      this.isMade = false;
      return new Index<T, K | "id">(this.access, this.name, order);
    });
  }

  /** After changes were taken back: the table may have been among them. */
  checkAgain(): void {
    this.isMade = false;
  }

  private columns(): unknown[] {
    return this.database.read("SELECT name FROM pragma_table_xinfo(?)", this.name);
  }

  /** The database, with this table in it. Made only when it is needed, most tables cost a new service nothing. */
  private made(): Database {
    if (this.isMade) return this.database;
    const known = this.columns();
    const columns = [...new Set(this.orders.flat())]
      .filter((member) => member !== "id" && !known.includes(member))
      .map((member) => `${quoted(member)} GENERATED ALWAYS AS (json_extract(record, '$.${quoted(member)}'))`);
    if (known.length === 0) {
      const all = ["id PRIMARY KEY", "record TEXT NOT NULL", ...columns];
      this.database.run(`CREATE TABLE ${this.table} (${all.join(", ")})`);
    } else {
      for (const column of columns) this.database.run(`ALTER TABLE ${this.table} ADD COLUMN ${column}`);
    }
    for (const order of this.orders) {
      const name = quoted([this.name, "by", ...order].join("_"));
      const members = order.map(quoted).join(", ");
      this.database.run(`CREATE INDEX IF NOT EXISTS ${name} ON ${this.table} (${members})`);
    }
    this.isMade = true;
    return this.database;
  }
}

export class Index<T extends Stored, K extends keyof T & string> {
  private readonly table: string;

  constructor(
    private readonly database: Pick<Database, "read" | "run">,
    /** The table's. */
    readonly name: string,
    readonly order: readonly K[],
  ) {
    this.table = quoted(name);
  }

  list(where: Partial<Pick<T, K>>, page: Page<Pick<T, K>> = {}): T[] {
    const { text, values } = this.selection("record", where, page);
    return this.database.read(text, ...values).map((record) => JSON.parse(String(record)));
  }

  /** In the same order. No record is read, and thousands of ids leave the database as one text. */
  ids(where: Partial<Pick<T, K>>, page: Page<Pick<T, K>> = {}): T["id"][] {
    const { text, values } = this.selection("id", where, page);
    const [ids = "[]"] = this.database.read(`SELECT json_group_array(id) FROM (${text})`, ...values);
    return JSON.parse(String(ids));
  }

  private selection(column: "id" | "record", where: Partial<Pick<T, K>>, page: Page<Pick<T, K>>) {
    const { text, values } = this.condition(where, page);
    const order = this.order.map((member) => `${quoted(member)} ${page.descending ? "DESC" : "ASC"}`);
    return {
      text: `SELECT ${column} FROM ${this.table} WHERE ${text} ORDER BY ${order.join(", ")} LIMIT ?`,
      values: [...values, page.limit ?? -1],
    };
  }

  count(where: Partial<Pick<T, K>>, range: Range<Pick<T, K>> = {}): number {
    const { text, values } = this.condition(where, range);
    const [count] = this.database.read(`SELECT count(*) FROM ${this.table} WHERE ${text}`, ...values);
    return Number(count ?? 0);
  }

  /** Of a member of the index, so that no record has to be read. */
  sum(member: K, where: Partial<Pick<T, K>>): number {
    const { text, values } = this.condition(where, {});
    const sql = `SELECT total(${quoted(member)}) FROM ${this.table} WHERE ${text}`;
    return Number(this.database.read(sql, ...values)[0] ?? 0);
  }

  /**
   * How many records there are for each value of the member that follows those of `where`, after a place in the order
   * behind it. It steps from value to value and reads no record.
   */
  countEach<M extends K>(
    member: M,
    where: Partial<Pick<T, K>>,
    after: Partial<Pick<T, K>>,
  ): Map<T[M], number> {
    const place = Object.keys(where).length;
    if (this.order[place] !== member) throw this.misused();
    const counts = new Map<T[M], number>();
    const column = quoted(member);
    let last: Partial<Pick<T, K>> | undefined;
    for (;;) {
      const { text, values } = this.condition(where, { after: last });
      const sql = `SELECT ${column} FROM ${this.table} WHERE ${text} ORDER BY ${column} LIMIT 1`;
      const [value] = this.database.read(sql, ...values);
      if (value === undefined) return counts;
      last = { [member]: value } as Partial<Pick<T, K>>;
      const count = this.count({ ...where, ...last }, { after });
      if (count > 0) counts.set(value as T[M], count);
    }
  }

  /** Gives how many there were. They come back in pieces where there may be many. */
  removeSome(where: Partial<Pick<T, K>>, limit: number, range: Range<Pick<T, K>> = {}): number {
    const { text, values } = this.condition(where, range);
    const found = `SELECT rowid FROM ${this.table} WHERE ${text} LIMIT ?`;
    return this.database.run(`DELETE FROM ${this.table} WHERE rowid IN (${found})`, ...values, limit);
  }

  removeAll(where: Partial<Pick<T, K>>, range: Range<Pick<T, K>> = {}): void {
    const { text, values } = this.condition(where, range);
    this.database.run(`DELETE FROM ${this.table} WHERE ${text}`, ...values);
  }

  private condition(where: Partial<Pick<T, K>>, { after, before }: Range<Pick<T, K>>) {
    const fixed = this.leading(where, this.order);
    if (fixed.length < Object.keys(where).length) throw this.misused();
    const parts = fixed.map((member) => `${quoted(member)} IS ?`);
    const values = fixed.map((member) => where[member]);
    for (const [side, place] of [
      [">", after],
      ["<", before],
    ] as const) {
      if (!place) continue;
      const given = this.leading(place, this.order.slice(fixed.length));
      if (given.length === 0) throw this.misused();
      parts.push(`(${given.map(quoted).join(", ")}) ${side} (${given.map(() => "?").join(", ")})`);
      values.push(...given.map((member) => place[member]));
    }
    return { text: parts.join(" AND ") || "TRUE", values: values as Scalar[] };
  }

  /** An index is of use only for its first members, without a gap. */
  private leading(values: Partial<Pick<T, K>>, members: readonly K[]): K[] {
    const given = members.filter((member) => values[member] !== undefined);
    if (given.some((member, place) => member !== members[place])) throw this.misused();
    return given;
  }

  private misused(): Error {
    return new Error(`The index of ${this.table} goes by ${this.order.join(", ")}, in this order`);
  }
}

/** Names come from the code alone, and still only plain ones may become part of a statement. */
function quoted(name: string): string {
  if (!/^\w+$/.test(name)) throw new Error(`"${name}" can't name a table or a member`);
  return `"${name}"`;
}
