/*
 * Plays the desktop's bus on a Unix socket and checks what the notices send to it and what they
 * make of its signals. The fake takes the handshake, answers every call under that call's serial
 * and keeps what it has heard; a test reads this with `asked` and speaks as the service with
 * `tell`. Its address goes through the environment, so `desktop` comes before
 * `prepareNotifications`.
 */
import { createServer, type Socket } from "node:net";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../testing/files";
import { type BusMessage, KIND, packMessage, unpackMessage } from "./bus-messages";

/**
 * The fake gives this same number to every notice, so one desktop can tell only one open notice
 * apart.
 */
const NOTICE = 7;

/** Each test is a start of the app. */
let { Notification, prepareNotifications } = await import("./notification");
beforeEach(async () => {
  // The module keeps its connection, abilities and shown notices in variables of its own. Without
  // a fresh copy they would carry over into the next test.
  vi.resetModules();
  ({ Notification, prepareNotifications } = await import("./notification"));
});

/** A desktop's bus with a notification service on it. Answers what that was asked, and lets it tell of something. */
async function desktop(abilities: readonly string[]) {
  const heard: BusMessage[] = [];
  const sockets: Socket[] = [];
  const answers: Record<string, [signature: string, body: unknown[]]> = {
    GetCapabilities: ["as", [abilities]],
    Notify: ["u", [NOTICE]],
  };
  const server = createServer((socket) => {
    sockets.push(socket);
    let received: Buffer = Buffer.alloc(0);
    socket.once("data", (greeting) => {
      expect(greeting.toString()).toMatch(/^\0AUTH EXTERNAL [0-9a-f]+\r\n$/);
      socket.write("OK 0123\r\n");
      socket.on("data", (bytes) => {
        // The first message may arrive in one chunk with `BEGIN\r\n`, so just those seven bytes
        // are cut off.
        const begun = bytes.subarray(bytes.toString("latin1").startsWith("BEGIN\r\n") ? 7 : 0);
        received = Buffer.concat([received, begun]);
        // A chunk may hold several messages or a part of one: whole ones are taken out, and the
        // rest waits in `received`.
        for (let next = unpackMessage(received); next; next = unpackMessage(received)) {
          // The serial follows four single bytes and the body's length. It must be read before the
          // message is cut away.
          const serial = received.readUInt32LE(8);
          received = received.subarray(next.length);
          heard.push(next.message);
          // A call without an entry, such as `CloseNotification`, gets an empty answer, so that
          // its caller doesn't wait forever.
          const [signature, body] = answers[next.message.member ?? ""] ?? ["", []];
          socket.write(packMessage({ kind: KIND.answer, answers: serial, signature, body }, serial));
        }
      });
    });
  });
  const path = join(temporaryFolder(), "bus");
  await new Promise<void>((done) => server.listen(path, done));
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", `unix:path=${path},guid=0123`);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    // `close` calls back only when every connection has ended.
    for (const socket of sockets) socket.destroy();
    await new Promise((done) => server.close(done));
  });
  const tell = (member: string, signature: string, body: unknown[]) =>
    sockets.at(-1)?.write(packMessage({ kind: KIND.signal, member, signature, body }, 1));
  const asked = (name: string) => heard.filter(({ member }) => member === name).map(({ body }) => body);
  return { tell, asked, hangUp: () => sockets.at(-1)?.destroy() };
}

// With markup the body's `&amp;` becomes `&amp;amp;`, so that the reader sees the five characters
// that were given. Without it the text goes out as it is.
test.each([
  [["actions", "body", "body-markup"], "&lt;b&gt; &amp;amp; \\n", ["default", "Open"]],
  [["body"], "<b> &amp; \\n", []],
])(
  "a service with %j shows the very text, tells of a click and of the end",
  async (abilities, text, actions) => {
    const { tell, asked } = await desktop(abilities);
    await prepareNotifications("Vantro");
    expect(Notification.isSupported()).toBe(true);

    const notice = new Notification({ title: "-t <b>\0 🦔", body: "<b> &amp; \\n", icon: "/icon.png" });
    const happened: string[] = [];
    for (const event of ["click", "close"]) notice.on(event, () => happened.push(event));
    notice.show();
    await vi.waitFor(() => expect(asked("Notify")).toHaveLength(1));
    // The eighth value, how long the notice stays, is left out.
    expect(asked("Notify")[0]?.slice(0, 7)).toEqual([
      "Vantro",
      0,
      "/icon.png",
      "-t <b> 🦔",
      text,
      actions,
      [],
    ]);
    // Number 8 belongs to no notice. Signals arrive in order, so a wrong click would stand in
    // `happened` before the right one.
    tell("ActionInvoked", "us", [NOTICE + 1, "default"]);
    tell("ActionInvoked", "us", [NOTICE, "default"]);
    tell("NotificationClosed", "uu", [NOTICE, 2]);
    await vi.waitFor(() => expect(happened).toEqual(["click", "close"]));
  },
);

// `close` finds no number yet and only marks the notice; the answer to `Notify` then brings 7,
// which is sent back to be closed.
test("a notice that is taken back before it has its number doesn't stay", async () => {
  const { asked } = await desktop([]);
  await prepareNotifications("Vantro");
  const notice = new Notification({ title: "Ada" });
  notice.show();
  notice.close();
  await vi.waitFor(() => expect(asked("CloseNotification")).toEqual([[NOTICE]]));
});

test("a desktop that has started anew shows notices again, and has closed those of before", async () => {
  const first = await desktop([]);
  await prepareNotifications("Vantro");
  const notice = new Notification({ title: "Ada" });
  const closed = new Promise((resolve) => notice.once("close", resolve));
  notice.show();
  await vi.waitFor(() => expect(first.asked("Notify")).toHaveLength(1));
  first.hangUp();
  // By now the module has forgotten the lost connection, so the next notice opens one at the new
  // address.
  await closed;
  const { asked } = await desktop([]);
  new Notification({ title: "Ben" }).show();
  await vi.waitFor(() => expect(asked("Notify")).toHaveLength(1));
});

test("a desktop without a notification service supports none", async () => {
  // A failed opening isn't kept, so the second address is really tried, though the module is the
  // same.
  for (const address of ["unix:path=/dev/null", "tcp:host=localhost"]) {
    vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", address);
    await prepareNotifications("Vantro");
    expect(Notification.isSupported()).toBe(false);
  }
  vi.unstubAllEnvs();
});
