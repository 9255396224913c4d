/** Names a browser and its system, as people know their devices by. The first match of each list wins. */

const BROWSERS: [sign: RegExp, name: string][] = [
  [/Edg\//, "Edge"],
  [/Firefox\//, "Firefox"],
  [/Chrome\//, "Chrome"],
  [/Safari\//, "Safari"],
];

const SYSTEMS: [sign: RegExp, name: string][] = [
  [/Mac OS X|Macintosh/, "macOS"],
  [/Windows/, "Windows"],
  [/Android/, "Android"],
  [/iPhone|iPad/, "iOS"],
  [/Linux/, "Linux"],
];

export function describeBrowserAndOs(userAgent = globalThis.navigator?.userAgent ?? ""): string {
  const nameIn = (names: typeof BROWSERS) => names.find(([sign]) => sign.test(userAgent))?.[1];
  return `${nameIn(BROWSERS) ?? "Browser"} on ${nameIn(SYSTEMS) ?? "the web"}`;
}

/** The name under which this browser joins an account's devices. */
export function defaultDeviceName(userAgent?: string): string {
  return `Vantro Web · ${describeBrowserAndOs(userAgent)}`;
}
