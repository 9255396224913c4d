/** Links of the `vantro` scheme: how this app becomes their handler, and how they arrive. */
import { resolve } from "node:path";
import { app } from "electron";
import type { Host } from "../host";
import { deepLink } from "./links";

const SCHEME = "vantro";

export function registerScheme(host: Host): void {
  if (app.isPackaged) {
    if (host.build.updateLab) return;
    if (!app.isDefaultProtocolClient(SCHEME)) app.setAsDefaultProtocolClient(SCHEME);
    host.protocolRegistered = app.isDefaultProtocolClient(SCHEME);
    return;
  }
  const script = process.argv[1];
  if (process.defaultApp && script && !host.isolatedTest) {
    app.setAsDefaultProtocolClient(SCHEME, process.execPath, [resolve(script)]);
  }
}

export function openLinks(host: Host, startArguments: readonly string[]): void {
  for (const argument of startArguments) {
    if (argument.startsWith(`${SCHEME}://`)) deepLink(host, argument);
  }
}

/** Links wait until the app has started: before that there is no kept sign-in that one could complete. */
export function receiveLinks(host: Host, started: Promise<void>): void {
  app.on("second-instance", (_event, startArguments) => {
    void started.then(() => openLinks(host, startArguments));
  });
  app.on("open-url", (event, url) => {
    event.preventDefault();
    void started.then(() => deepLink(host, url));
  });
}
