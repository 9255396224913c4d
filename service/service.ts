/** What the service's areas share, and what each of them brings. */
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import type { Challenges } from "./accounts/device-proof";
import type { AccountRecord, DeviceRecord, SessionRecord, UserRecord } from "./accounts/records";
import type { VideoSite } from "./bots/official/video-site";
import type { EventRecord, MessageRecord } from "./conversations/records";
import type { Limits } from "./limits";
import type { Mails } from "./mails";
import type { Realtime } from "./realtime";
import type { OrgRecord } from "./rights/records";
import type { Routes } from "./router";
import type { Store } from "./store/store";
import type { Table } from "./store/table";
import type { Vault } from "./vault";

export interface Service {
  /** All of them, for what concerns each: an account that ends, or what the service offers. */
  readonly areas: readonly Area[];
  /** What is kept outside of the store lies here. */
  readonly folder: string;
  /** For the tables that one area keeps to itself. */
  readonly store: Store;
  readonly accounts: Table<AccountRecord>;
  readonly users: Table<UserRecord>;
  readonly devices: Table<DeviceRecord>;
  readonly sessions: Table<SessionRecord>;
  readonly vault: Vault;
  readonly mails: Mails;
  readonly limits: Limits;
  readonly challenges: Challenges;
  readonly realtime: Realtime;
  /** Origins of the app's pages: nobody else's may ask anything, or use passkeys. */
  readonly webOrigins: readonly string[];
  /** When set, only who knows it can make an account. */
  readonly invitation: string | null;
  /** The e-mail addresses of the accounts that look after the service itself. */
  readonly administrators: readonly string[];
  readonly passwordCost: number;
  /** Null where bots can't follow any channels of it. */
  readonly videoSite: VideoSite | null;
  now(): number;
  log(line: string): void;
}

/** Takes a WebSocket that a page opens. */
export type SocketTaker = (
  service: Service,
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
) => unknown;

/** What people have earned here, for all to see. */
export interface Honours {
  level?: number;
  /** Shown as pins. Their pictures lie beside those of the communities' own. */
  badges?: readonly { id: string; name: string; description: string; since: number | null }[];
}

/** A folder of the service. Its area.ts says what it brings, and server.ts lists it. */
export interface Area {
  /** Called once at the start: they open their tables, listen to the socket and answer their addresses. */
  readonly routes: readonly ((service: Service) => Routes)[];
  /** Besides the service's own socket, by their paths. */
  readonly sockets?: Readonly<Record<string, SocketTaker>>;
  /** Paths that the pages of any website may ask: each request holds all that gives it a right to its answer. */
  readonly forAllPages?: readonly string[];
  /** Optional parts of the client that this area answers for. */
  readonly features?: readonly string[];
  /** Goes on with what a service has left undone that was killed. */
  start?(service: Service): void;
  /** What it adds to the profile of somebody. */
  honour?(service: Service, userId: string): Honours;
  /** What goes with somebody whose account ends. Messages stay with those who got them. */
  forgetUser?(service: Service, userId: string): void;
  /** What goes, and what stays closed, when somebody's account begins afresh: nobody has its earlier keys any more. */
  beginAfresh?(service: Service, userId: string): void;
  /** What goes with a message that somebody deletes, wherever else its words or files are. */
  forgetMessage?(service: Service, message: MessageRecord): void;
  /** What follows a message that was edited, wherever else it is shown as it stands. */
  followEdit?(service: Service, message: MessageRecord): void;
  /**
   * What goes with a conversation that ends, such as a channel that somebody deletes. True while there may be more of it:
   * then it is called again, once others have been served.
   */
  forgetConversation?(service: Service, conversationId: string): unknown;
  /** What follows when somebody comes into a community, by whatever way. */
  welcome?(service: Service, org: OrgRecord, userId: string): void;
  /** What goes with a community that ends, besides its channels. */
  forgetOrg?(service: Service, orgId: string): void;
  /** Changes what goes along with something that somebody sends, such as a role with a reaction: both are kept, or none. */
  goAlong?(service: Service, event: EventRecord): void;
  /** Hears what is said and changed in conversations, with whom it reaches. */
  hear?(service: Service, event: EventRecord, userIds: ReadonlySet<string>): void;
  /** Sets off or ends what has become due, each second while somebody is connected. Gives a promise of what takes longer. */
  everySecond?(service: Service): unknown;
  /** Ends what would outlive the service, such as servers of the area's own. */
  stop?(service: Service): Promise<void>;
}
