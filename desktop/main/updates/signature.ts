/**
 * Asks Windows whether a file carries a valid signature by an approved publisher. No answer counts as a no.
 */
import { type ExecFileOptionsWithStringEncoding, execFile } from "node:child_process";
import { win32 } from "node:path";
import { promisify } from "node:util";
import * as v from "valibot";

export interface CommandSystem {
  platform: NodeJS.Platform;
  run(
    file: string,
    args: readonly string[],
    options: ExecFileOptionsWithStringEncoding,
  ): Promise<{ stdout: string }>;
}

export const THIS_SYSTEM: CommandSystem = { platform: process.platform, run: promisify(execFile) };

/** The file's path comes in through the environment, so that no name can become part of the command. */
const SCRIPT = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
$signature = Get-AuthenticodeSignature -LiteralPath $env:VANTRO_VERIFY_FILE
@{
  status = [string]$signature.Status
  type = [string]$signature.SignatureType
  publisher = $signature.SignerCertificate.GetNameInfo('SimpleName', $false)
} | ConvertTo-Json -Compress
`;

/** Answers null for a file signed by one of the publishers, else the problem. */
export async function verifyWindowsSignature(
  publishers: readonly string[],
  filename: string,
  system = THIS_SYSTEM,
): Promise<string | null> {
  if (system.platform !== "win32" || publishers.length === 0) {
    return "Windows signature verification is unavailable";
  }
  const script = Buffer.from(SCRIPT, "utf16le").toString("base64");
  const signature = await system
    .run(powershell(), ["-NoProfile", "-NonInteractive", "-EncodedCommand", script], {
      encoding: "utf8",
      // Inherited from a newer PowerShell, the module path keeps this one from finding its own commands.
      env: { ...process.env, PSModulePath: undefined, VANTRO_VERIFY_FILE: filename },
      timeout: 30_000,
      maxBuffer: 65_536,
      windowsHide: true,
    })
    .catch(() => null);
  if (signature && validSignatureResult(signature.stdout, publishers)) return null;
  return "The update signature could not be verified against the approved publisher.";
}

/** The full path: a program of the same name elsewhere on the search path must not answer. */
function powershell(): string {
  const windows = process.env.SystemRoot || "C:\\Windows";
  return win32.join(windows, "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
}

export function validSignatureResult(output: string, publishers: readonly string[]): boolean {
  const valid = v.object({
    status: v.literal("Valid"),
    type: v.literal("Authenticode"),
    publisher: v.picklist(publishers),
  });
  try {
    return v.is(valid, JSON.parse(output.trim())); // trimming takes a leading byte-order mark too
  } catch {
    return false;
  }
}
