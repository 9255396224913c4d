import { chmodSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../testing/files";
import { Notification, prepareNotifications } from "./notification";

/** Notes its last two arguments and is clicked at once; then it waits to be closed, as the real tool does. */
const NOTIFY_SEND = `#!/bin/sh
[ "$1" = --version ] && exit
while [ $# -gt 2 ]; do shift; done
printf '%s|%s' "$1" "$2" > "$(dirname "$0")/shown"
trap 'exit 0' INT
echo default
while :; do sleep 0.01; done
`;

function desktop(capabilities: string): string {
  const tools = {
    "notify-send": NOTIFY_SEND,
    "dbus-send": `#!/bin/sh\necho "array [ ${capabilities} ]"`,
  };
  const folder = temporaryFolder(tools);
  for (const name of Object.keys(tools)) chmodSync(join(folder, name), 0o755);
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/dev/null");
  onTestFinished(() => void vi.unstubAllEnvs());
  return folder;
}

test.each([
  ["actions body body-markup", "-t <b>|&lt;b&gt; &amp;amp; \\\\n"],
  ["actions body", "-t <b>|<b> &amp; \\\\n"],
])("a service with %s shows the very text, tells of a click and of the end", async (capabilities, shown) => {
  const folder = desktop(capabilities);
  await prepareNotifications("Vantro");
  expect(Notification.isSupported()).toBe(true);

  const notice = new Notification({ title: "-t <b>\0", body: "<b> &amp; \\n" });
  const clicked = new Promise((resolve) => notice.once("click", resolve));
  const closed = new Promise((resolve) => notice.once("close", resolve));
  notice.show();
  await clicked;
  expect(readFileSync(join(folder, "shown"), "utf8")).toBe(shown);
  notice.close();
  await closed;
});

test("a desktop without a notification service supports none", async () => {
  const folder = desktop("");
  vi.stubEnv("PATH", join(folder, "empty"));
  await prepareNotifications("Vantro");
  expect(Notification.isSupported()).toBe(false);
});
