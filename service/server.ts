/** Puts the service together: the store, the areas' routes, the socket and the troubles that tests order. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { normalizeEmail } from "../contract/accounts/account-rules";
import { ORIGIN } from "../contract/deployment";
import { aboutArea } from "./about/area";
import { accountArea } from "./accounts/area";
import { Challenges } from "./accounts/device-proof";
import { PASSWORD_COST } from "./accounts/passwords";
import { identifyDevice } from "./accounts/sessions";
import { attachmentArea } from "./attachments/area";
import { botArea } from "./bots/area";
import type { VideoSite } from "./bots/official/video-site";
import { callArea } from "./calls/area";
import { type Clock, runClock, SYSTEM_CLOCK } from "./clock";
import { communityArea } from "./communities/area";
import { connectionArea } from "./connections/area";
import { conversationArea } from "./conversations/area";
import { creatorArea } from "./creators/area";
import { developerArea } from "./developer/area";
import { discoveryArea } from "./discovery/area";
import { expressionArea } from "./expressions/area";
import { Front, type TakeSocket } from "./front";
import { guideArea } from "./guides/area";
import { historyArea } from "./history/area";
import { Answer } from "./http";
import { Limits } from "./limits";
import { linkedAccountArea } from "./linked-accounts/area";
import { lobbyArea } from "./lobby/area";
import { type Mail, Mails } from "./mails";
import { meetingArea } from "./meetings/area";
import { moderationArea } from "./moderation/area";
import { onboardingArea } from "./onboarding/area";
import { peopleArea } from "./people/area";
import { pointArea } from "./points/area";
import { preferenceArea } from "./preferences/area";
import { pushArea } from "./push/area";
import { reactionRoleArea } from "./reaction-roles/area";
import { Realtime } from "./realtime";
import { reminderArea } from "./reminders/area";
import { Router, type Routes } from "./router";
import { searchArea } from "./search/area";
import type { Area, Service } from "./service";
import { staffArea } from "./staff/area";
import { Store } from "./store/store";
import { type TroubleOrder, Troubles, troubleSchema } from "./trouble";
import { usageArea } from "./usage/area";
import { Vault } from "./vault";
import { webhookArea } from "./webhooks/area";

export interface ServiceOptions {
  /** The folder that keeps the service's data across restarts. */
  data: string;
  /** 0 or nothing takes any free port. */
  port?: number;
  log?: (line: string) => void;
  /** Origins of the app's pages: nobody else's may ask anything, or use passkeys. */
  webOrigins?: readonly string[];
  /** When given, a new account needs this invitation code. */
  invitation?: string;
  /** The e-mail addresses of the accounts that look after the service itself. */
  administrators?: readonly string[];
  /** Where new videos are asked for. */
  videoSite?: VideoSite;
  /** How much work a password's hash takes; tests take little. */
  passwordCost?: number;
  /** For tests that can't wait until something is due or expires. */
  clock?: Clock;
  /** Lets other processes order trouble by `POST /test/trouble`. */
  forTests?: boolean;
}

export interface RunningService {
  /** Such as "http://127.0.0.1:41234". */
  origin: string;
  /** Every e-mail sent so far, the newest last. */
  mails: readonly Mail[];
  trouble(order: TroubleOrder): void;
  stop(): Promise<void>;
}

/** Each folder with an area.ts has its row. */
const AREAS: readonly Area[] = [
  aboutArea,
  accountArea,
  peopleArea,
  connectionArea,
  linkedAccountArea,
  conversationArea,
  communityArea,
  moderationArea,
  discoveryArea,
  lobbyArea,
  onboardingArea,
  guideArea,
  callArea,
  attachmentArea,
  expressionArea,
  searchArea,
  preferenceArea,
  reminderArea,
  meetingArea,
  historyArea,
  pushArea,
  usageArea,
  creatorArea,
  pointArea,
  webhookArea,
  botArea,
  developerArea,
  reactionRoleArea,
  staffArea,
];

/** Fails with a `StartFailure` where a sentence says all that its caller needs. */
export async function startService(options: ServiceOptions): Promise<RunningService> {
  // First, because it is what keeps a second service off the folder.
  const store = Store.open(options.data);
  try {
    return await serve(options, store);
  } catch (error) {
    store.close();
    throw error;
  }
}

async function serve(options: ServiceOptions, store: Store): Promise<RunningService> {
  const { log = () => {}, clock = SYSTEM_CLOCK } = options;
  const service = await openService(options, store, log, clock);
  const troubles = new Troubles();
  const router = new Router();
  // First, so that what is over by then is gone when the areas greet somebody.
  runClock(service, clock);
  for (const { routes } of AREAS) for (const open of routes) router.add(open(service));
  for (const area of AREAS) area.start?.(service);
  router.add({ "GET /": root, "HEAD /": root });
  if (options.forTests) router.add(testRoutes(troubles));

  const forAllPages = new Set(AREAS.flatMap((area) => area.forAllPages ?? []));
  const kept = () => store.kept();
  const front = new Front(router, troubles, socketsOf(service), service.webOrigins, forAllPages, kept, log);
  const server = createServer((request, response) => {
    front.answer(request, response).catch(() => response.destroy());
  });
  server.on("upgrade", (request, socket, head) => {
    front.upgrade(request, socket, head).catch(() => socket.destroy());
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(options.port ?? 0, "127.0.0.1", resolve);
  });
  const { port } = server.address() as AddressInfo;

  return {
    origin: `http://127.0.0.1:${port}`,
    mails: service.mails.sent,
    trouble: (order) => troubles.order(order),
    async stop() {
      for (const area of AREAS) await area.stop?.(service);
      await service.realtime.stop();
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
      store.close();
    },
  };
}

async function openService(
  options: ServiceOptions,
  store: Store,
  log: (line: string) => void,
  { now }: Clock,
): Promise<Service> {
  const { data, webOrigins = [ORIGIN], invitation = null } = options;
  const { passwordCost = PASSWORD_COST, administrators = [], videoSite = null } = options;
  const vault = await Vault.open(data, store);
  const afterwards = (tell: () => void) => store.afterwards(tell);
  const service: Service = {
    areas: AREAS,
    folder: data,
    store,
    accounts: store.table("accounts"),
    users: store.table("users"),
    devices: store.table("devices"),
    sessions: store.table("sessions"),
    vault,
    mails: new Mails(log, afterwards),
    limits: new Limits(now),
    challenges: new Challenges(now),
    realtime: new Realtime((token) => identifyDevice(service, token), log, afterwards),
    webOrigins,
    invitation,
    administrators: administrators.map(normalizeEmail),
    passwordCost,
    videoSite,
    now,
    log,
  };
  return service;
}

function socketsOf(service: Service): Map<string, TakeSocket> {
  const own: TakeSocket = (request, socket, head) => service.realtime.accept(request, socket, head);
  const others = AREAS.flatMap(({ sockets = {} }) => Object.entries(sockets));
  const taken = others.map(([path, take]): [string, TakeSocket] => {
    return [path, (request, socket, head) => take(service, request, socket, head)];
  });
  return new Map([["/v1/ws", own], ...taken]);
}

function testRoutes(troubles: Troubles): Routes {
  return {
    "POST /test/trouble": async (call) => {
      troubles.order(await call.json(troubleSchema));
      return { ok: true };
    },
  };
}

/** The desktop host asks here for the origins that a page may connect to. */
function root(): Answer {
  const policy = { "content-security-policy": "default-src 'none'; connect-src 'self'" };
  return new Answer(200, { "content-type": "text/plain", ...policy }, Buffer.from("Vantro service\n"));
}
