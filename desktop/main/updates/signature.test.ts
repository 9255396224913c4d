/*
 * Checks the signature verification without a real PowerShell. `windows` supplies a fake system
 * that records each command and gives a prepared answer, so the tests can look both at what would
 * be run and at how the answer is judged. The last cases skip the command and hand output text
 * directly to the parser.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type CommandSystem, validSignatureResult, verifyWindowsSignature } from "./signature";

const PUBLISHER = "Vantro Müller GmbH";
const UNVERIFIED = "The update signature could not be verified against the approved publisher.";

/**
 * Valid output by default; a case overrides just the member it is about.
 */
const output = (changes = {}) =>
  JSON.stringify({ status: "Valid", type: "Authenticode", publisher: PUBLISHER, ...changes });

/** A Windows whose PowerShell answers with the text, or fails. */
function windows(stdout: string | Error) {
  const run = vi.fn<CommandSystem["run"]>(async () => {
    if (stdout instanceof Error) throw stdout;
    return { stdout };
  });
  return { platform: "win32", run } as const;
}

afterEach(() => vi.unstubAllEnvs());

test("the system's own PowerShell gets a fixed command; the path enters through the environment", async () => {
  vi.stubEnv("SystemRoot", "D:\\Windows");
  vi.stubEnv("PSModulePath", "C:\\Program Files\\PowerShell\\7\\Modules");
  const system = windows(output());
  // The quote, the `$(…)` and the brackets would each mean something to PowerShell if the path
  // were part of the script or taken as a wildcard pattern.
  const path = "C:\\Users\\o'neil\\$(calc)\\[x]\\Vantro-1.exe";
  expect(await verifyWindowsSignature([PUBLISHER], path, system)).toBeNull();

  const [file, args, options] = system.run.mock.calls[0] ?? [];
  expect(file).toBe("D:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe");
  expect(args?.slice(0, -1)).toEqual(["-NoProfile", "-NonInteractive", "-EncodedCommand"]);
  expect(options).toMatchObject({ timeout: 30_000, maxBuffer: 65_536, windowsHide: true });
  expect(options?.env).toMatchObject({ SystemRoot: "D:\\Windows", VANTRO_VERIFY_FILE: path });
  // This variable was stubbed above, so its absence shows that it was removed on purpose from the
  // inherited environment.
  expect(options?.env?.PSModulePath).toBeUndefined();

  const script = Buffer.from(args?.at(-1) ?? "", "base64").toString("utf16le");
  expect(script).toContain("Get-AuthenticodeSignature -LiteralPath $env:VANTRO_VERIFY_FILE");
  // Another publisher and another file must leave the arguments identical, which proves that
  // neither finds its way into the script.
  await verifyWindowsSignature(["Another publisher"], "C:\\other.exe", system);
  expect(system.run.mock.calls[1]?.[1]).toEqual(args);
});

test("an unset system folder never makes the command a relative one", async () => {
  // An empty value must fall back like a missing one; joined as it is, it would give a path
  // starting at `System32`.
  vi.stubEnv("SystemRoot", "");
  const system = windows(output());
  await verifyWindowsSignature([PUBLISHER], "C:\\a.exe", system);
  expect(system.run.mock.calls[0]?.[0]).toMatch(/^C:\\Windows\\System32\\/);
});

test("a failed or over-long command is a failed check", async () => {
  const system = windows(new Error("stdout maxBuffer length exceeded"));
  expect(await verifyWindowsSignature([PUBLISHER], "C:\\a.exe", system)).toBe(UNVERIFIED);
  // Empty output comes from a command that succeeded, so here it is the JSON parser that fails.
  expect(await verifyWindowsSignature([PUBLISHER], "C:\\a.exe", windows(""))).toBe(UNVERIFIED);
});

test("without Windows or a publisher nothing is run and nothing passes", async () => {
  const system = windows(output());
  const unavailable = "Windows signature verification is unavailable";
  expect(await verifyWindowsSignature([], "C:\\a.exe", system)).toBe(unavailable);
  expect(await verifyWindowsSignature([PUBLISHER], "/a", { ...system, platform: "linux" })).toBe(unavailable);
  expect(system.run).not.toHaveBeenCalled();
});

test.each([
  ["a byte-order mark and a line break around it", `\uFEFF${output()}\r\n`, true],
  ["a changed file", output({ status: "HashMismatch" }), false],
  ["a catalog signature", output({ type: "Catalog" }), false],
  ["a publisher in other letter case", output({ publisher: PUBLISHER.toUpperCase() }), false],
  ["no publisher", output({ publisher: null }), false],
  ["no object", "null", false],
])("signature output with %s", (_case, text, valid) => {
  // The approved name is second in the list, so a match with any entry has to do.
  expect(validSignatureResult(text, ["Someone else", PUBLISHER])).toBe(valid);
});
