/**
 * Watches that every request keeps its changes in one piece. A full disk, or the end of the service, could come between
 * two of them: a code would be used up, and the password still the old one.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { Router } from "../router";
import { Database } from "../store/database";
import { Store } from "../store/store";
import { Table } from "../store/table";

/** What follows from these changes may fail on its own. */
const APART: Readonly<Record<string, string>> = {
  "POST /v2/messages/import": "Each message is kept by itself, and not again when they are brought again.",
  "POST /v1/attachments": "Room is made for a file, whether or not it comes.",
  "POST /v1/orgs/:org/tickets": "The bot greets whoever opened the ticket, and tells the moderators.",
  "POST /v1/orgs/:org/tickets/:channel/close": "The bot tells the moderators, with all that was said.",
};

interface Watched {
  route: string;
  /** The statements of each piece. */
  pieces: string[][];
}

/** The request on whose behalf something is done; none for what only follows from it. */
const current = new AsyncLocalStorage<Watched | null>();
const requests = new Set<Watched>();
/** The changes of this moment that belong together. */
let piece: string[] | null = null;

const { find } = Router.prototype;
Router.prototype.find = function (this: Router, method, path) {
  const found = find.call(this, method, path);
  const handler: typeof found.handler = (call) => {
    const request = { route: found.name, pieces: [] };
    requests.add(request);
    return current.run(request, () => found.handler(call));
  };
  return { ...found, handler };
};

const { run, together } = Database.prototype;
Database.prototype.run = function (this: Database, sql, ...values) {
  const count = run.call(this, sql, ...values);
  if (count === 0 || !/^(?:INSERT|DELETE)/.test(sql)) return count;
  const [table] = values;
  const change = sql.includes("small_tables") ? `${sql.slice(0, 6)} ${table}` : sql.slice(0, 40);
  if (piece) piece.push(change);
  else current.getStore()?.pieces.push([change]);
  return count;
};
Database.prototype.together = function <T>(this: Database, work: () => T): T {
  if (piece) return together.call(this, work) as T;
  const own: string[] = [];
  piece = own;
  try {
    const result = together.call(this, work) as T;
    if (own.length > 0) current.getStore()?.pieces.push(own);
    return result;
  } finally {
    piece = null;
  }
};

const { note } = Table.prototype;
Table.prototype.note = function (this: Table<never>, record) {
  return piece ? note.call(this, record) : current.run(null, () => note.call(this, record));
};
const { afterwards, inPieces } = Store.prototype;
Store.prototype.afterwards = function (this: Store, follow) {
  afterwards.call(this, () => current.run(null, follow));
};
Store.prototype.inPieces = function (this: Store, next) {
  return current.run(null, () => inPieces.call(this, next));
};

/** Fails for the requests so far whose changes could be kept in part. */
export function expectWholeChanges(): void {
  const broken = [...requests].filter(({ route, pieces }) => pieces.length > 1 && !(route in APART));
  requests.clear();
  const [first] = broken;
  if (!first) return;
  const pieces = first.pieces.map((changes) => changes.join(", ")).join("\n  ");
  throw new Error(
    `${first.route} keeps its changes in pieces. Put them into one store.together, and into store.afterwards what may fail on its own:\n  ${pieces}`,
  );
}
