/** Puts the service together: the store, the areas' routes, the socket and the troubles that tests order. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { ORIGIN } from "../desktop/shared/settings";
import { accountRoutes } from "./accounts/account";
import { Challenges } from "./accounts/device-proof";
import { deviceRoutes } from "./accounts/devices";
import { keyBackupRoutes } from "./accounts/key-backup";
import { pairingRoutes } from "./accounts/pairing";
import { passkeyRoutes } from "./accounts/passkeys";
import { PASSWORD_COST } from "./accounts/passwords";
import { recoveryRoutes } from "./accounts/recovery";
import { registrationRoutes } from "./accounts/registration";
import { identify } from "./accounts/sessions";
import { signInRoutes } from "./accounts/sign-in";
import { socialRoutes } from "./accounts/social";
import { twoStepRoutes } from "./accounts/two-step";
import { attachmentRoutes } from "./attachments/attachments";
import { callRoutes } from "./calls";
import { communityArea } from "./communities/area";
import { conversationArea } from "./conversations/area";
import { expressionRoutes } from "./expressions/expressions";
import { gifRoutes } from "./expressions/gifs";
import { Front } from "./front";
import { historyRoutes } from "./history/history";
import { Answer } from "./http";
import { Limits } from "./limits";
import { type Mail, Mails } from "./mails";
import { peopleArea } from "./people/area";
import { preferenceRoutes } from "./preferences";
import { proofRoutes } from "./proof";
import { pushRoutes } from "./push";
import { Realtime } from "./realtime";
import { reminderRoutes } from "./reminders/reminders";
import { Router, type Routes } from "./router";
import { searchRoutes } from "./search";
import { serverInfoRoutes } from "./server-info";
import type { Service } from "./service";
import { Store } from "./store";
import { type TroubleOrder, Troubles, troubleSchema } from "./trouble";
import { Vault } from "./vault";

export interface ServiceOptions {
  /** The folder that keeps the service's data across restarts. */
  data: string;
  /** 0 or nothing takes any free port. */
  port?: number;
  log?: (line: string) => void;
  /** Origins of the pages that may use passkeys. */
  webOrigins?: readonly string[];
  /** When given, a new account needs this invitation code. */
  invitation?: string;
  /** How much work a password's hash takes; tests take little. */
  passwordCost?: number;
  /** The clock, for tests that can't wait until something expires. */
  now?: () => number;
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

/** Each area of the service answers for its own addresses. */
const AREAS: readonly ((service: Service) => Routes)[] = [
  serverInfoRoutes,
  proofRoutes,
  registrationRoutes,
  signInRoutes,
  socialRoutes,
  recoveryRoutes,
  twoStepRoutes,
  passkeyRoutes,
  accountRoutes,
  keyBackupRoutes,
  deviceRoutes,
  pairingRoutes,
  peopleArea,
  callRoutes,
  conversationArea,
  attachmentRoutes,
  communityArea,
  expressionRoutes,
  gifRoutes,
  searchRoutes,
  preferenceRoutes,
  reminderRoutes,
  historyRoutes,
  pushRoutes,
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
  const { log = () => {} } = options;
  const service = await openService(options, store, log);
  const troubles = new Troubles();
  const router = new Router();
  for (const routes of AREAS) router.add(routes(service));
  router.add({ "GET /": root, "HEAD /": root });
  if (options.forTests) router.add(testRoutes(troubles));

  const front = new Front(router, troubles, service.realtime, log);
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
): Promise<Service> {
  const { data, now = Date.now, webOrigins = [ORIGIN], invitation = null } = options;
  const { passwordCost = PASSWORD_COST } = options;
  const vault = await Vault.open(data);
  const service: Service = {
    folder: data,
    store,
    accounts: store.table("accounts"),
    users: store.table("users"),
    devices: store.table("devices"),
    sessions: store.table("sessions"),
    vault,
    mails: new Mails(log),
    limits: new Limits(now),
    challenges: new Challenges(now),
    realtime: new Realtime((token) => identify(service, token), log),
    webOrigins,
    invitation,
    passwordCost,
    now,
  };
  return service;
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
