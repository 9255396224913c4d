/**
 * The embedded database behind the store. One service holds it at a time; what keeps it from opening is told in a
 * sentence for the person who starts the service.
 */
import { randomInt } from "node:crypto";
import { closeSync, mkdirSync, openSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import Libsql from "libsql";
import { isStrange, saltOf } from "./strange-log";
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
export const ADVICE = "Put back a copy, or move the whole folder away to begin anew.";

export type Scalar = string | number | boolean | null;

/** Long enough for services that start at the same moment to settle which of them stays. */
const LOCK_TIMEOUT_MS = 1000;

type Statement = ReturnType<InstanceType<typeof Libsql>["prepare"]>;

export class Database {
  private readonly statements = new Map<string, Statement>();
  private readonly log: SyncedFile;
  private readonly syncing: Syncing;
  /** The log once more, to see when it begins anew. */
  private logId: number | null = null;
  /** The salt of the log that has its number. */
  private named: string | null = null;

  private constructor(
    private readonly connection: InstanceType<typeof Libsql>,
    private readonly lock: InstanceType<typeof Libsql>,
    private readonly file: string,
  ) {
    this.log = new SyncedFile(`${file}-wal`);
    this.syncing = new Syncing(async () => {
      this.nameLog();
      await this.log.sync();
    });
  }

  static open(folder: string): Database {
    const file = join(folder, "service.db");
    const lockFile = join(folder, "service.lock");
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      // Made here, it belongs to its owner alone, and so do the files that the database lays beside it.
      for (const made of [file, lockFile]) closeSync(openSync(made, "a", 0o600));
    } catch (error) {
      throw new StartFailure(
        `The data folder ${folder} can't be written: ${messageOf(error)}. Choose another.`,
      );
    }
    const connection = new Libsql(file, { timeout: LOCK_TIMEOUT_MS });
    const lock = new Libsql(lockFile, { timeout: LOCK_TIMEOUT_MS });
    const database = new Database(connection, lock, file);
    try {
      database.explained(() => {
        // The database has a lock of its own, but to take it, it reads the log already.
        lock.exec("PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE");
        checkLog(file);
        // The lock is taken by the first change and held until the end; a process that is killed loses it. What is
        // removed is written over.
        connection.exec(
          "PRAGMA locking_mode = EXCLUSIVE; PRAGMA synchronous = NORMAL; PRAGMA journal_mode = WAL; PRAGMA secure_delete = ON",
        );
        connection.exec("BEGIN IMMEDIATE; COMMIT");
        database.nameLog();
      });
    } catch (error) {
      connection.close();
      lock.close();
      throw error;
    }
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
        throw new StartFailure(`The records in ${this.file} are damaged. ${ADVICE}`);
      }
      if (code === "") throw error;
      throw new StartFailure(`The records in ${this.file} can't be used: ${messageOf(error)}.`);
    }
  }

  close(): void {
    this.log.close();
    if (this.logId !== null) closeSync(this.logId);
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
      this.lock.close();
    }
  }

  /** Lets a start tell whose log it finds. */
  private nameLog(): void {
    if (!this.isOpen) return;
    this.logId ??= openSync(`${this.file}-wal`, "r");
    if (saltOf(this.logId) === this.named) return;
    try {
      const [number] = this.read("PRAGMA user_version");
      this.connection.exec(`PRAGMA user_version = ${number}; PRAGMA user_version = ${randomInt(2 ** 31)}`);
      this.named = saltOf(this.logId);
    } catch (error) {
      if (!isDiskFull(error)) throw error;
    }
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

/** The newest changes may lie beside the records, and must be theirs. */
function checkLog(file: string): void {
  const log = `${file}-wal`;
  if (!statSync(log, { throwIfNoEntry: false })?.size) return;
  // The database would remove them.
  if (statSync(file).size === 0) {
    throw new StartFailure(
      `The records in ${file} are missing; only their newest changes are left, in ${log}. ${ADVICE}`,
    );
  }
  if (!isStrange(log, file)) return;
  const aside = `${log}.${new Date().toISOString().replaceAll(":", "-")}`;
  renameSync(log, aside);
  console.error(
    `Beside ${file} lay the newest changes of other records, as happens when a copy is put back. They aren't used, and are kept in ${aside}.`,
  );
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
