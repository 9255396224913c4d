/** For the measurements: what costs the service most, and how long others wait meanwhile. */
import { type ChildProcess, spawn } from "node:child_process";
import { randomBytes, randomUUID } from "node:crypto";
import { on, once } from "node:events";
import { createInterface } from "node:readline";
import { setTimeout } from "node:timers/promises";
import { WebSocket } from "ws";
import { keepMessage } from "../service/conversations/messages/keep-message";
import type { MessageRecord } from "../service/conversations/records";
import { conversationTables } from "../service/conversations/tables";
import { startService } from "../service/server";
import type { Service } from "../service/service";
import type { Store } from "../service/store/store";
import { request } from "../service/testing/client";
import { newPerson, type Person } from "../service/testing/people";
import { editRecords } from "../service/testing/records";
import { ask, newRole } from "../service/testing/talk";
import { makeCommunities } from "./past-communities";

const WAITING = 50_000;
const MEMBERS = 5000;
const UNHEARD = 30_000;
const LONG_MESSAGES = 1000;
/** So often somebody else asks for something small. */
const EVERY_MS = 4;
/** For what only follows from a request. */
const AFTERWARDS_MS = 1500;
const WINDOWS = 10;

const JAPANESE =
  "今日は天気がいいので、公園へ散歩に行きました。帰り道で友達に会って、一緒に珈琲を飲みながら昔の思い出を語り合った。来週の会議の資料をまとめなければならない。";
const CHINESE =
  "今天天气很好我们一起去公园散步回来的路上遇到了老朋友一起喝咖啡聊起过去的回忆下周的会议资料需要整理研究生命起源的科学家们认为";

interface People {
  /** Owns the community, and sends what is long. */
  owner: Person;
  /** Comes back to messages that are gone, and ends the account. */
  leaver: Person;
  /** Asks for something small all the time. */
  other: Person;
}

export interface Waits {
  /** The longest wait, by what ran beside it. */
  beside: ReadonlyMap<string, number>;
  /** The median of the longest waits in a few stretches of time without anything beside it. */
  without: number;
}

/** `main` is the built service: it runs in a process of its own, as it always does. */
export async function measureWaits(main: string, data: string): Promise<Waits> {
  const first = await startService({ data, passwordCost: 2 });
  const owner = await newPerson(first, "Owner");
  const people = { owner, leaver: await newPerson(first, "Leaver"), other: await newPerson(first, "Other") };
  const body = { name: "Long talks", memberIds: [people.other.userId] };
  const { conversation } = await ask(first, owner, "POST /v1/conversations/group", body);
  await first.stop();
  let orgId = "";
  editRecords(data, (store) => {
    fill(store, people, conversation.id);
    const crowd = { ownerId: owner.userId, adminId: people.other.userId, members: MEMBERS };
    [orgId = ""] = makeCommunities(store, 1, crowd);
  });

  const program = spawn(process.execPath, [main, "--data", data, "--with-parent"], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  try {
    const service = { origin: await originOf(program) } as Awaited<ReturnType<typeof startService>>;
    // What a new start has to do by itself.
    await setTimeout(AFTERWARDS_MS);
    const quiet: number[] = [];
    for (let window = 0; window < WINDOWS; window++) {
      quiet.push(await longestWait(service.origin, people.other, () => setTimeout(AFTERWARDS_MS / 3), 0));
    }
    const beside = new Map<string, number>();
    for (const [name, run] of Object.entries(costly(service, people, orgId, conversation.id))) {
      beside.set(name, await longestWait(service.origin, people.other, run));
    }
    return { beside, without: quiet.sort((one, other) => one - other)[WINDOWS / 2] ?? Number.NaN };
  } finally {
    const ended = once(program, "exit");
    program.kill("SIGTERM");
    await ended;
  }
}

async function originOf({ stdout }: ChildProcess): Promise<string> {
  if (!stdout) throw new Error("The service says nothing");
  const [line] = await once(createInterface(stdout), "line");
  return JSON.parse(line).origin;
}

function fill(store: Store, { leaver, other }: People, conversationId: string): void {
  // Nothing else of the service is needed to keep a message.
  const service = { store, areas: [] as readonly object[], now: Date.now } as Service;
  const said: Omit<MessageRecord, "id" | "serverTs"> = {
    conversationId,
    senderUserId: other.userId,
    senderDeviceId: null,
    cls: "message",
    payload: { type: "text", text: "unheard" },
    sentAt: 1,
    mentionAll: false,
    importedBy: null,
    onlyFor: null,
    deleted: false,
    deliveredTo: [],
  };
  const { userId, deviceId } = leaver;
  const { queue } = conversationTables(service);
  store.together(() => {
    for (let number = 1; number <= WAITING; number++) {
      const item = { deviceId, number, kind: "message", messageId: "gone", senderUserId: "" } as const;
      queue.put({ ...item, id: `${deviceId}:${number}`, createdAt: Date.now() });
    }
    for (let serverTs = 1; serverTs <= UNHEARD; serverTs++) {
      keepMessage(service, { ...said, id: `unheard-${serverTs}`, serverTs, onlyFor: userId });
    }
    const text = `alpha beta ${"filler ".repeat(6000)}`;
    for (let number = 1; number <= LONG_MESSAGES; number++) {
      keepMessage(service, {
        ...said,
        id: `long-${number}`,
        serverTs: UNHEARD + number,
        payload: { type: "text", text },
      });
    }
  });
}

type Costly = Readonly<Record<string, () => Promise<unknown>>>;

function costly(
  service: Awaited<ReturnType<typeof startService>>,
  { owner, leaver }: People,
  orgId: string,
  conversationId: string,
): Costly {
  const org = `/v1/orgs/${orgId}`;
  const send = (payload: { type: string; [member: string]: unknown }) => {
    const cls = payload.type === "text" ? "message" : "control";
    const messageId = randomUUID();
    const body = { conversationId, messageId, cls, sentAt: Date.now(), payload };
    return ask(service, owner, "POST /v2/messages", body);
  };
  let target = "";
  const setView = async (isOpen: boolean) => {
    const { everyone } = await ask(service, owner, `GET ${org}/roles`);
    const others = everyone.permissions.filter((key: string) => key !== "channels.view");
    const permissions = isOpen ? [...others, "channels.view"] : others;
    await ask(service, owner, `PUT ${org}/roles/everyone`, { permissions });
  };
  const clip = Buffer.concat([Buffer.from("....ftypisom"), randomBytes(11 * 2 ** 20)]);
  const headers = { authorization: `Bearer ${owner.token}` };
  const avatar = (path: string, more: RequestInit) =>
    fetch(service.origin + path, { headers, ...more }).then((answer) => answer.arrayBuffer());
  return {
    "the decoration template": () => avatar("/v2/decorations/template", {}),
    "50,000 waiting messages that are gone": () => comeBack(service.origin, leaver),
    "a moving avatar": () => avatar("/v1/users/me/avatar-media", { method: "PUT", body: clip }),
    "a look at it": () => avatar(`/v1/users/${owner.userId}/avatar-media`, {}),
    "the end of an account with 30,000 messages": () => {
      const { password, email: confirmEmail } = leaver;
      return ask(service, leaver, "DELETE /v2/account", { password, confirmEmail });
    },
    "an import of long Japanese texts": () => {
      const items = Array.from({ length: 100 }, (_, number) => ({
        id: randomUUID(),
        conversationId,
        senderUserId: owner.userId,
        cls: "message",
        payload: { type: "text", text: shuffled(JAPANESE, number) },
        sentAt: 1e12,
        serverTs: 1e12 + number,
      }));
      return ask(service, owner, "POST /v2/messages/import", { items });
    },
    "a long Chinese text": async () => {
      target = (await send({ type: "text", text: shuffled(CHINESE, 1) })).messageId;
    },
    "its edit": () => send({ type: "edit", target, text: shuffled(CHINESE, 2) }),
    "its end": () => send({ type: "delete", target }),
    "a search for two words": () => ask(service, owner, "GET /v2/messages/search?limit=100&q=beta%20alpha"),
    "a role for 5,000 people": async () => {
      const community = { orgId, owner, members: [], channels: {} };
      const { id } = await newRole(service, community, "Everybody", []);
      const autoAssign = { mode: "everyone", before: null };
      await ask(service, owner, `PUT /v1/roles/${id}/extras`, { autoAssign });
    },
    "channels for 5,000 people": async () => {
      await setView(false);
      await setView(true);
    },
    "a hundred strangers who sign in while others write": async () => {
      const guess = { password: "a stranger's guess", deviceName: "Browser" };
      const strangers = Array.from({ length: 100 }, (_, number) =>
        request(service.origin, "POST /v2/auth/login", { ...guess, email: `${number}@example.test` }),
      );
      let isOver = false;
      const answered = Promise.all(strangers).then(() => {
        isOver = true;
      });
      // Whoever only reads waits for the disk as well, as long as it doesn't have what others have written.
      while (!isOver) {
        await send({ type: "text", text: "Hello" });
        await setTimeout(200);
      }
      await answered;
    },
    "a hundred member lists that nobody waits for": () => {
      const left = () => ({ headers, signal: AbortSignal.timeout(300) });
      const lists = Array.from({ length: 100 }, () =>
        fetch(`${service.origin}${org}/members`, left()).catch(() => {}),
      );
      return Promise.all(lists);
    },
    "the end of their community": () => {
      const body = { confirmName: "Community 0", requestId: randomUUID() };
      return ask(service, owner, `DELETE ${org}`, body);
    },
  };
}

/** Until nothing waits for the device any more. */
async function comeBack(origin: string, { token }: Person): Promise<void> {
  const socket = new WebSocket(`${origin.replace("http", "ws")}/v1/ws`);
  await once(socket, "open");
  socket.send(JSON.stringify({ t: "auth", token }));
  for await (const [frame] of on(socket, "message")) {
    if (JSON.parse(String(frame)).t === "queue.drained") break;
  }
  socket.close();
}

/** 16,000 characters in which few words stand twice in the same place. */
function shuffled(source: string, seed: number): string {
  let text = "";
  for (let place = seed * 7919; text.length < 16_000; place += 31) {
    const start = place % source.length;
    text += source.slice(start, start + 3 + (place % 7));
  }
  return text.slice(0, 16_000);
}

async function longestWait(
  origin: string,
  person: Person,
  run: () => Promise<unknown>,
  afterwards = AFTERWARDS_MS,
): Promise<number> {
  let isOver = false;
  let longest = 0;
  const asked = new Set<Promise<void>>();
  const askAll = async () => {
    while (!isOver) {
      const began = performance.now();
      const answer = ask({ origin } as Parameters<typeof ask>[0], person, "GET /v1/blocks").then(() => {
        longest = Math.max(longest, performance.now() - began);
        asked.delete(answer);
      });
      asked.add(answer);
      await setTimeout(EVERY_MS);
    }
    await Promise.all(asked);
  };
  const asking = askAll();
  try {
    await run();
    await setTimeout(afterwards);
  } finally {
    isOver = true;
    await asking;
  }
  return longest;
}
