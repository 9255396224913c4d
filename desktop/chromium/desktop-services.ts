/** The services of the user's desktop, reached through its own command-line tools where they are installed. */
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";

/** The tools would otherwise start a desktop bus of their own, and it would stay behind. */
export function hasDesktopBus(): boolean {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  return Boolean(DBUS_SESSION_BUS_ADDRESS) || existsSync(join(XDG_RUNTIME_DIR || "/nowhere", "bus"));
}

interface ToolOptions {
  input?: string;
  timeout: number;
}

/** Answers what the tool printed; fails with its complaint, or when it is missing or takes too long. */
export function askTool(program: string, words: string[], { input, timeout }: ToolOptions): Promise<string> {
  return new Promise((resolve, reject) => {
    const tool = execFile(program, words, { timeout }, (failure, output, complaint) => {
      if (failure) reject(new Error(complaint.trim() || failure.message, { cause: failure }));
      else resolve(output);
    });
    tool.stdin?.on("error", () => {}); // a tool may end without reading
    tool.stdin?.end(input);
  });
}
