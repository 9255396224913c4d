/**
 * The embedded database behind the store. One service holds it at a time; what keeps it from opening is told in a
 * sentence for the person who starts the service.
 */
import { closeSync, mkdirSync, openSync, statSync } from "node:fs";
import { join } from "node:path";
import Libsql from "libsql";
import { SyncedFile, Syncing } from "./syncing";

/** With this exit code the command says that another service has the data. */
const DATA_IN_USE = 75;

/** A reason not to start that needs no stack trace. */
export class StartFailure extends Error {
  constructor(
    message: string,
    readonly exitCode = 1,
  ) {
    super(message);
  }
}

/** Records, key and files belong together. */
export const ADVICE = "Move the whole folder away, then put a copy in its place or begin anew.";

export type Scalar = string | number | boolean | null;

/** One more with each change after which earlier records can't be read. */
const FORMAT = 1;
/** Larger numbers were drawn by lot, for records of the first format. */
const LAST_FORMAT = 1000;

/** Long enough for services that start at the same moment to settle which of them stays. */
const LOCK_TIMEOUT_MS = 1000;

type Statement = ReturnType<InstanceType<typeof Libsql>["prepare"]>;

export class Database {
  private readonly statements = new Map<string, Statement>();
  private readonly log: SyncedFile;
  private readonly syncing: Syncing;

  private constructor(
    private readonly connection: InstanceType<typeof Libsql>,
    private readonly file: string,
  ) {
    this.log = new SyncedFile(`${file}-wal`);
    this.syncing = new Syncing(() => this.log.sync());
  }

  static open(folder: string): Database {
    const file = join(folder, "service.db");
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      // Made here, it belongs to its owner alone, and so do the files that the database lays beside it.
      closeSync(openSync(file, "a", 0o600));
    } catch (error) {
      throw new StartFailure(
        `The data folder ${folder} can't be written: ${messageOf(error)}. Choose another.`,
      );
    }
    // A clean end leaves none.
    const hasLog = statSync(`${file}-wal`, { throwIfNoEntry: false })?.size;
    const connection = new Libsql(file, { timeout: LOCK_TIMEOUT_MS });
    const database = new Database(connection, file);
    // Where it fails, the process ends: to close it first would write a log into records that it may not belong to.
    database.explained(() => {
      // The lock is taken by the first change and held until the end; a process that is killed loses it. What is
      // removed is written over.
      connection.exec(
        "PRAGMA locking_mode = EXCLUSIVE; PRAGMA synchronous = NORMAL; PRAGMA journal_mode = WAL; PRAGMA secure_delete = ON",
      );
      connection.exec("BEGIN IMMEDIATE; COMMIT");
      if (hasLog) database.check();
      database.checkFormat();
    });
    return database;
  }

  /** Runs a change, and gives the number of rows that it concerned. Values never become part of the text. */
  run(sql: string, ...values: Scalar[]): number {
    this.syncing.noteChange();
    return this.prepared(sql).run(values.map(bound)).changes;
  }

  /** Resolves when all that was changed until now survives a power cut, too. */
  async kept(): Promise<void> {
    if (this.isOpen) await this.syncing.done();
  }

  /** The first column of each row. */
  read(sql: string, ...values: Scalar[]): unknown[] {
    const rows = this.prepared(sql).raw().all(values.map(bound)) as unknown[][];
    return rows.map(([first]) => first);
  }

  /** Everything that the work changes is kept, or nothing when it fails. Such pieces of work may stand in each other. */
  together<T>(work: () => T): T {
    this.connection.exec("SAVEPOINT work");
    try {
      const result = work();
      this.connection.exec("RELEASE work");
      return result;
    } catch (error) {
      // After some failures, such as a full disk, the database has taken everything back already.
      if (this.connection.inTransaction) this.connection.exec("ROLLBACK TO work; RELEASE work");
      throw error;
    }
  }

  get isOpen(): boolean {
    return this.connection.open;
  }

  get isTogether(): boolean {
    return this.connection.inTransaction;
  }

  /** Until then, what was removed can still be found in the file beside the database. */
  settle(): void {
    this.connection.exec("PRAGMA wal_checkpoint(TRUNCATE)");
  }

  /** Turns the failures of opening and first reading into words. */
  explained<T>(work: () => T): T {
    try {
      return work();
    } catch (error) {
      const code = error instanceof Libsql.SqliteError ? error.code : "";
      if (code.startsWith("SQLITE_BUSY")) {
        throw new StartFailure(`Another service is already running on ${this.file}.`, DATA_IN_USE);
      }
      if (/^SQLITE_(CORRUPT|NOTADB)/.test(code) || error instanceof SyntaxError) {
        throw this.damaged();
      }
      if (code === "") throw error;
      throw new StartFailure(`The records in ${this.file} can't be used: ${messageOf(error)}.`);
    }
  }

  close(): void {
    this.log.close();
    try {
      // Closing alone keeps the lock until the last prepared statement has been collected as garbage.
      this.connection.exec(
        "PRAGMA journal_mode = DELETE; PRAGMA locking_mode = NORMAL; SELECT 1 FROM sqlite_schema",
      );
    } catch (error) {
      // What the file has no room for stays beside it, where the next start finds it.
      if (!isDiskFull(error)) throw error;
    } finally {
      this.connection.close();
    }
  }

  /** Somebody may have put back a copy of the records alone, beside the log of others. */
  private check(): void {
    const [result] = this.read("PRAGMA integrity_check(1)");
    if (result !== "ok") throw this.damaged();
  }

  private checkFormat(): void {
    const [format] = this.read("PRAGMA user_version");
    if (format === FORMAT) return;
    const isNew = this.read("SELECT 1 FROM sqlite_schema LIMIT 1").length === 0;
    if (!isNew && Number(format) <= LAST_FORMAT) {
      throw new StartFailure(
        `The records in ${this.file} are those of another version of Vantro: start that one, or move the whole folder away to begin anew.`,
      );
    }
    this.connection.exec(`PRAGMA user_version = ${FORMAT}`);
  }

  private damaged(): StartFailure {
    return new StartFailure(`The records in ${this.file} are damaged. ${ADVICE}`);
  }

  private prepared(sql: string): Statement {
    const known = this.statements.get(sql);
    if (known) return known;
    const statement = this.connection.prepare(sql);
    this.statements.set(sql, statement);
    return statement;
  }
}

/** Whether something couldn't be kept because the disk has no room for it. */
export function isDiskFull(error: unknown): boolean {
  return error instanceof Error && "code" in error && FULL.has(String(error.code));
}

const FULL: ReadonlySet<string> = new Set(["SQLITE_FULL", "ENOSPC", "EDQUOT"]);

/** The database has no truth values, and handing it one ends the process. */
function bound(value: Scalar): string | number | null {
  return typeof value === "boolean" ? Number(value) : value;
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
